/*
 * Reduces the closes to a single volatility series by dividing the gap between two deviation bands
 * by the rolling mean they surround.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { percentRatio, scale } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingMoments } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The width of the Bollinger bands in percent of their middle. */
export function calculateBbw(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { mean, deviation } = rollingMoments(bars.close, periodParam(params.period, 20))
  // The bands lie `stdDev` deviations on either side, hence the factor 2: a mean of 100 and a
  // deviation of 1.5 give 6 at the default `stdDev`.
  return toResult('BBW', { bbw: percentRatio(scale(deviation, 2 * paramOrDefault(params.stdDev, 2)), mean) })
}
