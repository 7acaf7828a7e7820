/*
 * Passes the bars to medianPrice and wraps the column it returns under the key medPrice, without
 * parameters or state of its own.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { medianPrice } from '#chart/indicators/math/prices.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The middle of each bar's range. */
export function calculateMedPrice(bars: BarColumns): IndicatorResult {
  return toResult('MEDPRICE', { medPrice: medianPrice(bars) })
}
