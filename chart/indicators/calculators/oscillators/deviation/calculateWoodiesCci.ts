/*
 * Runs the same channel index calculation twice over one typical price series, with a longer and a
 * shorter window.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { typicalPrice } from '#chart/indicators/math/prices.ts'
import { cciSeries } from '#chart/indicators/math/rescanning.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** A slow and a fast commodity channel index. */
export function calculateWoodiesCci(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // Computed once and shared, so the two lines differ in their window alone and can be compared
  // bar by bar.
  const price = typicalPrice(bars)
  return toResult('WOODIES_CCI', {
    cci: cciSeries(price, periodParam(params.period, 14)),
    turboCCI: cciSeries(price, periodParam(params.turbo, 6)),
  })
}
