/*
 * Reduces the bars to one typical price each and leaves the windowing and the division to
 * cciSeries.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { typicalPrice } from '#chart/indicators/math/prices.ts'
import { cciSeries } from '#chart/indicators/math/rescanning.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Commodity channel index: the typical price's distance from its mean, in mean deviations. */
export function calculateCci(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // The typical price draws on high, low and close, so a long wick moves the index even when the
  // close stands still.
  return toResult('CCI', { cci: cciSeries(typicalPrice(bars), periodParam(params.period, 20)) })
}
