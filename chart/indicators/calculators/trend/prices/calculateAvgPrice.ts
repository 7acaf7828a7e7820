import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { averagePrice } from '#chart/indicators/math/prices.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The mean of each bar's open, high, low and close. */
export function calculateAvgPrice(bars: BarColumns): IndicatorResult {
  return toResult('AVGPRICE', { avgPrice: averagePrice(bars) })
}
