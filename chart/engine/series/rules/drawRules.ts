import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import {
  drawCandles,
  drawColumns,
  drawHeikinAshi,
  drawHighLowBars,
  drawHollowCandles,
  drawOhlcBars,
  drawVolumeCandles,
} from './barRules.ts'
import { drawKagi, drawLineBreak, drawRangeBars, drawRenko } from './elementRules.ts'
import { drawArea, drawBaseline, drawHlcArea, drawLine, drawMarkers, drawStepLine } from './lineRules.ts'
import type { DrawRule } from './SeriesDrawContext.ts'

/** The draw rule of each chart type. Point and figure is missing because it has its own renderer. */
const DRAW_RULES: ReadonlyMap<string, DrawRule> = new Map(
  Object.entries({
    candle: drawCandles,
    hollow: drawHollowCandles,
    volume_candle: drawVolumeCandles,
    heikinashi: drawHeikinAshi,
    ohlc: drawOhlcBars,
    high_low: drawHighLowBars,
    column: drawColumns,
    line: drawLine,
    markers: drawMarkers,
    step: drawStepLine,
    area: drawArea,
    hlc_area: drawHlcArea,
    baseline: drawBaseline,
    renko: drawRenko,
    range: drawRangeBars,
    line_break: drawLineBreak,
    kagi: drawKagi,
  } satisfies Record<Exclude<ChartType, 'point_figure'>, DrawRule>),
)

export function drawRuleOf(chartType: string): DrawRule {
  return DRAW_RULES.get(chartType) ?? drawCandles
}

const TYPES_OF_SEPARATE_BARS: ReadonlySet<ChartType> = new Set(['candle', 'hollow', 'heikinashi', 'ohlc', 'high_low'])

/**
 * A tick can move the automatic baseline, the volume that all widths are measured by, or every derived element.
 * Lines cannot be redrawn in part without a seam.
 */
export function tickChangesWholeSeries(chartType: ChartType): boolean {
  return !TYPES_OF_SEPARATE_BARS.has(chartType)
}
