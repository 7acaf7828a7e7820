/*
 * Measures the gap between a fast and a slow exponential average against the slow one, then
 * smooths the outcome into a signal.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { percentRatio, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Percentage price oscillator: MACD in percent of the slow average. Its histogram is never scaled. */
export function calculatePpo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // Kept in a variable because it is both subtracted and divided by.
  const slow = emaSeededWithSma(bars.close, periodParam(params.slow, 26))
  // A fast average of 102 over a slow one of 100 gives 2.
  const ppo = percentRatio(subtract(emaSeededWithSma(bars.close, periodParam(params.fast, 12)), slow), slow)
  const signal = emaSeededWithSma(ppo, periodParam(params.signal, 9))
  // Without bars the histogram key is left out, while the other two remain.
  return toResult('PPO', bars.length === 0 ? { ppo, signal } : { ppo, signal, histogram: subtract(ppo, signal) })
}
