/*
 * Scales how far the close has strayed by how much closes have recently varied, so that readings
 * compare across price levels.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { ratio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingMoments } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The close's distance from its mean in deviations; 0 on a flat window. */
export function calculateZScore(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { distance, deviation } = rollingMoments(bars.close, periodParam(params.period, 20, 2))
  // A close of 110 with a mean of 100 and a deviation of 5 gives 2.
  return toResult('ZSCORE', { zscore: ratio(distance, deviation, 0) })
}
