/*
 * Derives three lines from one rolling window over the closes, so the middle and the spread of
 * both outer lines cover the same bars.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { bandsAround } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingMoments } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Bollinger bands: a simple average and the population deviation of the same closes. */
export function calculateBoll(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { mean, deviation } = rollingMoments(bars.close, periodParam(params.period, 20))
  // A mean of 50 with a deviation of 2 puts the bands at 54 and 46 under the default multiplier of
  // 2.
  return toResult('BOLL', { middle: mean, ...bandsAround(mean, deviation, paramOrDefault(params.stdDev, 2)) })
}
