import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { typicalPrice } from '#chart/indicators/math/prices.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The mean of each bar's high, low and close. */
export function calculateTypPrice(bars: BarColumns): IndicatorResult {
  return toResult('TYPPRICE', { typPrice: typicalPrice(bars) })
}
