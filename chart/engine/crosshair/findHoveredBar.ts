import { isDerivedChartType } from '#chart/engine/context/isDerivedChartType.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { MousePosition } from '#chart/engine/context/records.ts'
import { hoveredElementAt } from '#chart/engine/series/derived/derivedAxis.ts'
import { lastKnownIndex } from '#chart/engine/viewport/lastKnownIndex.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'

interface HoveredBar {
  /** On an element of a derived type: its x and time, and the index of the bar that it comes from. */
  position: MousePosition
  /** None over an empty slot, a bar that replay hides, or a kagi chart. */
  bar?: Candle
  previous?: Candle
}

/** What stands under the pointer; null without a pointer or without bars. */
export function findHoveredBar(context: PassContext): HoveredBar | null {
  const { viewport, mousePosition: position } = context
  const bars = viewport.getAllCandles()
  if (!position || bars.length === 0) return null

  if (isDerivedChartType(context.chartType)) {
    const element = hoveredElementAt(context, position.x)
    if (!element) return { position }
    const { bar, previousBar: previous, x, time, index } = element
    return { position: { ...position, x, time, index }, bar, previous }
  }
  if (position.index > lastKnownIndex(viewport)) return { position }
  return { position, bar: bars.at(position.index), previous: bars.at(position.index - 1) }
}
