/*
 * Adds a longer and a shorter rate of change of the close, bar by bar, and smooths the sum with a
 * weighted mean.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { add, rateOfChange } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { weightedMeanSeries } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Coppock curve: a weighted average of the sum of two rates of change. */
export function calculateCoppock(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // Both rates are percentages and count equally: 5 and 3 give 8. Weighting comes in only
  // afterwards, across the bars of the window.
  const sum = add(
    rateOfChange(bars.close, periodParam(params.longRoc, 14)),
    rateOfChange(bars.close, periodParam(params.shortRoc, 11)),
  )
  return toResult('COPPOCK', { coppock: weightedMeanSeries(sum, periodParam(params.wma, 10)) })
}
