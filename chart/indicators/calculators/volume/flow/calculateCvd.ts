import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { cumulativeSum } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { moneyFlowVolume } from '#chart/indicators/math/prices.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/**
 * Cumulative volume delta. Buying and selling are estimated from the close's place in the bar, not taken from trades.
 */
export function calculateCvd(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const smoothing = periodParam(params.smoothing, 1)
  const raw = moneyFlowVolume(bars)
  const delta = smoothing > 1 ? emaSeededWithSma(raw, smoothing) : raw
  return toResult('CVD', { cvd: cumulativeSum(delta), delta })
}
