/*
 * Returns the highest high and lowest low of a rolling window with the line halfway between them.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { midpoint } from '#chart/indicators/math/columns.ts'
import { priceChannel } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The Donchian channel with its middle series named "mid". */
export function calculatePriceChannel(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // No bars means a result without series.
  if (bars.length === 0) return toResult('PRICECHANNEL', {})
  const { upper, lower } = priceChannel(bars, periodParam(params.period, 20))
  // The keys name the series in the result, so `mid` here and `middle` in the Donchian result are
  // not interchangeable.
  return toResult('PRICECHANNEL', { upper, mid: midpoint(upper, lower), lower })
}
