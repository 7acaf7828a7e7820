/*
 * Tracks the price extremes of a rolling window of bars and adds the line halfway between them.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { midpoint } from '#chart/indicators/math/columns.ts'
import { priceChannel } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The highest high, the lowest low and their middle. */
export function calculateDonchian(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { upper, lower } = priceChannel(bars, periodParam(params.period, 20))
  // The middle comes from the two edges, not from the closes: edges of 110 and 100 give 105
  // wherever price closed.
  return toResult('DONCHIAN', { upper, middle: midpoint(upper, lower), lower })
}
