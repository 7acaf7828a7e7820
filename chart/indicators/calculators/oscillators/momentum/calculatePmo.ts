/*
 * Smooths the one-bar rate of change, multiplies it by ten, smooths it again, and derives a signal
 * from the outcome.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { rateOfChange, scale } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma, smoothFromMean } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Price momentum oscillator: ten times the one-bar rate of change, smoothed twice by 2 / p in place of 2 / (p + 1). */
export function calculatePmo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // For a period of 20 the factor is 0.1, where the usual formula gives about 0.095.
  const smooth = (values: Column, period: number) => smoothFromMean(values, period, 2 / period)
  const once = smooth(rateOfChange(bars.close, 1, 0), periodParam(params.period1, 35))
  const pmo = smooth(scale(once, 10), periodParam(params.period2, 20))
  // The signal does not go through the local helper, so the 2 / p factor does not apply to it.
  return toResult('PMO', { pmo, signal: emaSeededWithSma(pmo, periodParam(params.signal, 10)) })
}
