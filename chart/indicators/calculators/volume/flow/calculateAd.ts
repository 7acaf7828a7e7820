import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { cumulativeSum } from '#chart/indicators/math/columns.ts'
import { moneyFlowVolume } from '#chart/indicators/math/prices.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Accumulation and distribution: the volume, signed by where each bar closed in its range, summed up. */
export function calculateAd(bars: BarColumns): IndicatorResult {
  return toResult('AD', { ad: cumulativeSum(moneyFlowVolume(bars)) })
}
