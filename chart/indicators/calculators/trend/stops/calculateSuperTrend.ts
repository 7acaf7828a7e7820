/*
 * Runs superTrendStep over the bars with the average true range of each, and splits the returned
 * state into a line and a direction. The state is handed from bar to bar, so the order of the loop
 * matters.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromFirstBar } from '#chart/indicators/math/prices.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { superTrendStep, type SuperTrendState } from '#packages/core/indicators/steps/superTrendStep.ts'

/** A stop some true ranges from the median price. Direction 1 is rising; the first bar is always falling. */
export function calculateSuperTrend(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { high, low, close } = bars
  const period = periodParam(params.period, 10)
  const multiplier = paramOrDefault(params.multiplier, 3)
  const atr = atrFromFirstBar(bars, period)
  const supertrend = emptyColumn(bars.length)
  const direction = emptyColumn(bars.length)
  let state: SuperTrendState | undefined
  // With a period of 10 the first value lands at index 9; the bars before it stay empty in both
  // columns.
  for (let i = period - 1; i < bars.length; i++) {
    state = superTrendStep(state, { high: high[i]!, low: low[i]!, close: close[i]! }, atr[i]!, multiplier)
    supertrend[i] = state.line
    // The step counts a rising trend as -1, so the sign is turned to make 1 rising in the result.
    direction[i] = -state.direction
  }
  return toResult('SUPERTREND', { supertrend, direction })
}
