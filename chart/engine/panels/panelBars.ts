import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { derivedSlotsOf } from '#chart/engine/series/derived/derivedAxis.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The entries of its series that a panel draws, and where they stand, in CSS px. */
export interface PanelBars {
  readonly start: number
  /** The index of the last entry. */
  readonly end: number
  readonly stepPx: number
  /** The width of a histogram's bar. */
  readonly bodyPx: number
  readonly xOf: (entry: number) => number
  /**
   * On a chart type whose elements have slots of their own, the bar that completed each element: a panel's entries are
   * then the elements. Undefined where they are the bars.
   */
  readonly sources: readonly number[] | undefined
}

export function panelBarsOf(context: PassContext): PanelBars {
  const { viewport } = context
  const bodyPx = viewport.getCandleWidth()
  const stepPx = bodyPx + viewport.getCandleSpacing()
  const slots = derivedSlotsOf(context)
  if (!slots) {
    const { start, end } = viewport.getVisibleRange()
    return { start, end, stepPx, bodyPx, xOf: (index) => viewport.indexToX(index), sources: undefined }
  }
  const { x, width } = slots[0]!
  return {
    start: 0,
    end: slots.length - 1,
    stepPx: width,
    bodyPx: (bodyPx / stepPx) * width,
    xOf: (entry) => x + entry * width,
    sources: slots.map(({ bar }) => bar.sourceIndex),
  }
}

/** Returns the series with one value for each of the panel's entries. */
export function seriesOn({ sources }: PanelBars, values: Column): Column {
  return sources ? Float64Array.from(sources, (index) => values[index] ?? NaN) : values
}

export function resultOn(bars: PanelBars, result: IndicatorResult): IndicatorResult {
  if (!bars.sources) return result
  const values = Object.entries(result.values).map(([name, series]) => [name, seriesOn(bars, series)] as const)
  return { ...result, values: Object.fromEntries(values) }
}
