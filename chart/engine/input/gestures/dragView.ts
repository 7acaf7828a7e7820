/*
 * Looks up the drag class for a zone in a table and starts the drag by constructing it.
 */
import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import type { Point } from '#chart/engine/input/pointer/Pointer.ts'
import type { ChartZone } from '#chart/engine/input/targets/axes.ts'
import type { Gesture } from './Gesture.ts'
import { PanDrag } from './PanDrag.ts'
import { PriceAxisDrag } from './PriceAxisDrag.ts'
import { TimeAxisDrag } from './TimeAxisDrag.ts'

const VIEW_DRAGS = { priceAxis: PriceAxisDrag, timeAxis: TimeAxisDrag, body: PanDrag }

/** The drag that a press in this zone begins. */
export function dragView(context: ChartContext, zone: ChartZone, start: Point, pan: { vertical: boolean }): Gesture {
  // The two axis drags declare no third parameter and ignore `pan`, so one call serves all zones.
  return new VIEW_DRAGS[zone](context, start, pan)
}
