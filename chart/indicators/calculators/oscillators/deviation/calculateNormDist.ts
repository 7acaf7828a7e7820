/*
 * Expresses the close as a number of standard deviations from its rolling mean, then maps that
 * score to a percentage. The second column is computed from the first, bar by bar.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, ratio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingMoments } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The close's z-score and the share of a normal distribution below it; both empty on a flat window. */
export function calculateNormDist(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('NORMDIST', {})
  const { distance, deviation } = rollingMoments(bars.close, periodParam(params.period, 20))
  const zscore = ratio(distance, deviation)
  return toResult('NORMDIST', {
    zscore,
    probability: buildColumn(bars.length, (i) => normalProbability(zscore[i]!) * 100),
  })
}

/** Abramowitz and Stegun, 26.2.17. */
function normalProbability(z: number): number {
  // The polynomial holds for non-negative scores only, hence the absolute value.
  const t = 1 / (1 + 0.2316419 * Math.abs(z))
  const polynomial = t * (0.3193815 + t * (-0.3565638 + t * (1.781478 + t * (-1.821256 + t * 1.330274))))
  const tail = 0.3989422804 * Math.exp((-z * z) / 2) * polynomial
  // Symmetry supplies the other side: a score of 0 gives about 0.5, shown as 50. NaN fails the
  // comparison, and the tail returned is NaN as well.
  return z >= 0 ? 1 - tail : tail
}
