import type { BarPainter } from '#chart/engine/series/rules/screen/BarPainter.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { groupIndexOf } from './barGroups.ts'

/** Sorts the kept bars into the positions of the four groups, as candles are coloured. */
export function sortByGroup({ buffers, dsSortedIndices: kept }: SeriesDrawContext, bars: VisibleBars): void {
  const { open, close, prevClose, limitFlag } = bars
  const lists = buffers.groups.map(({ positions }) => positions)
  for (let n = 0, count = (kept ?? bars).length; n < count; n++) {
    const k = kept ? kept[n]! : n
    lists[groupIndexOf(open[k]!, close[k]!, prevClose[k]!, limitFlag[k]!)]!.add(k)
  }
}

/** The same by open and close alone, into the bullish and the bearish group. A bar without them is in neither. */
export function sortByDirection({ buffers, dsSortedIndices: kept }: SeriesDrawContext, bars: VisibleBars): void {
  const { open, close } = bars
  for (let n = 0, count = (kept ?? bars).length; n < count; n++) {
    const k = kept ? kept[n]! : n
    if (close[k]! >= open[k]!) buffers.bullish.positions.add(k)
    else if (close[k]! < open[k]!) buffers.bearish.positions.add(k)
  }
}

/** Draws the bullish and the bearish positions as candles, the bodies over the wicks. */
export function paintByDirection(
  { style, buffers: { bullish, bearish } }: SeriesDrawContext,
  painter: BarPainter,
  { wickDev, bodyDev }: { wickDev: number; bodyDev: number | Int32Array },
): void {
  painter.strokeWicks(bullish.positions, style.bullishColor, wickDev)
  painter.strokeWicks(bearish.positions, style.bearishColor, wickDev)
  painter.fillBodies(bullish.positions, style.bullishFillColor, bodyDev)
  painter.fillBodies(bearish.positions, style.bearishFillColor, bodyDev)
}
