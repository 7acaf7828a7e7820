/*
 * Builds one running total from whole columns: relative change of the close, times volume, summed.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { change, cumulativeSum, delay, multiply, ratio } from '#chart/indicators/math/columns.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Price-volume trend: the volume times the close's relative change, summed up. */
export function calculatePvt(bars: BarColumns): IndicatorResult {
  // The first bar has no earlier close, so its return is set to 0.
  const returns = ratio(change(bars.close), delay(bars.close), 0).fill(0, 0, 1)
  return toResult('PVT', { pvt: cumulativeSum(multiply(returns, bars.volume)) })
}
