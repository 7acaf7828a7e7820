/*
 * Passes the closes to rsiSeries, on which the Connors, divergence, QQE and stochastic RSI
 * calculators also build, so a change to its seeding or smoothing moves all of them.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rsiSeries } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Relative strength index: Wilder's average gain against his average loss. */
export function calculateRsi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('RSI', { rsi: rsiSeries(bars.close, periodParam(params.period, 14)) })
}
