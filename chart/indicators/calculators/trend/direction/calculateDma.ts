/*
 * Measures how far the short-term level of the closes stands from the long-term one, then smooths
 * that distance over a third window.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** A fast less a slow simple average, and the average of that difference. */
export function calculateDma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const dma = subtract(
    smaFullWindow(bars.close, periodParam(params.fast, 10)),
    smaFullWindow(bars.close, periodParam(params.slow, 50)),
  )
  // The defaults need 50 closes for the first dma, and ama needs ten of those, so 59 closes in
  // all.
  return toResult('DMA', { dma, ama: smaFullWindow(dma, periodParam(params.signal, 10)) })
}
