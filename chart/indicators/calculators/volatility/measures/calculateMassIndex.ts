/*
 * Compares the smoothed bar range with a second smoothing of itself and sums that ratio over a
 * window.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { ratio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barRange } from '#chart/indicators/math/prices.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

const EMA_PERIOD = 9

/** Mass index: it swells while the bar range outgrows its own average. */
export function calculateMassIndex(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const once = emaSeededWithSma(barRange(bars), EMA_PERIOD)
  // The second pass runs on the first one's output, so it lags behind and falls below it while
  // ranges widen.
  const twice = emaSeededWithSma(once, EMA_PERIOD)
  // Steady ranges give ratios near 1, so the sum then rests near the period, 25 by default.
  return toResult('MASSINDEX', { mass: rollingSum(ratio(once, twice), periodParam(params.period, 25)) })
}
