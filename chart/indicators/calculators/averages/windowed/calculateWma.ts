import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { weightedMeanSeries } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Moving average of the close whose weights rise evenly towards the newest bar. */
export function calculateWma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('WMA', { wma: weightedMeanSeries(bars.close, periodParam(params.period, 20)) })
}
