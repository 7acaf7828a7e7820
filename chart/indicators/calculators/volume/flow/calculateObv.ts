import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { cumulativeSum, multiply } from '#chart/indicators/math/columns.ts'
import { closeDirections } from '#chart/indicators/math/prices.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** On-balance volume: added on a higher close, subtracted on a lower one. */
export function calculateObv(bars: BarColumns): IndicatorResult {
  return toResult('OBV', { obv: cumulativeSum(multiply(closeDirections(bars), bars.volume)) })
}
