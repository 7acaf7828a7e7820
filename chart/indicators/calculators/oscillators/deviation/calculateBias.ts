/*
 * Gets the rolling mean of the close and the distance from it in one call, then turns the pair
 * into a percentage.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { percentRatio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingMoments } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The close's distance from its simple average, in percent. */
export function calculateBias(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { mean, distance } = rollingMoments(bars.close, periodParam(params.period, 6))
  // A close of 110 against a mean of 100 gives 10. The last argument is the value for a mean of 0.
  return toResult('BIAS', { bias: percentRatio(distance, mean, 0) })
}
