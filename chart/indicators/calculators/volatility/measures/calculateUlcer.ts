/*
 * Squares the percent falls below a rolling highest close, sums them over a second window of the
 * same length and takes the root of their average.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, multiply, percentRatio, subtract } from '#chart/indicators/math/columns.ts'
import { windowExtreme } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Ulcer index: the root mean square of the drawdowns from the recent highest close, in percent. */
export function calculateUlcer(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const peak = windowExtreme(bars.close, period, 'high')
  // A close of 95 under a peak of 100 gives −5. Squaring makes deep falls outweigh shallow ones:
  // −10 counts as much as four of −5.
  const drawdown = percentRatio(subtract(bars.close, peak), peak, 0)
  const squares = rollingSum(multiply(drawdown, drawdown), period)
  return toResult('ULCER', { ulcer: buildColumn(bars.length, (i) => Math.sqrt(squares[i]! / period)) })
}
