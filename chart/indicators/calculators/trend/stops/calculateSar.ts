/*
 * Feeds the bars to sarStep in order and stores the result of each step. Every step receives the
 * state left by the one before, so the loop must run from oldest to newest without skipping a bar.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { sarStep, type SarState } from '#packages/core/indicators/steps/sarStep.ts'

const MIN_STEP = 0.001

/** Parabolic stop and reverse: a stop that gains speed with every new extreme. */
export function calculateSar(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { high, low, close } = bars
  const step = Math.max(MIN_STEP, paramOrDefault(params.step, 0.02))
  // The limit is never below the starting step: a step of 0.3 with the default max of 0.2 gives a
  // limit of 0.3.
  const settings = { start: step, inc: step, max: Math.max(step, paramOrDefault(params.max, 0.2)) }
  const sar = emptyColumn(bars.length)
  let state: SarState | undefined
  // A step needs the bar before it, so bar 0 stays empty.
  for (let i = 1; i < bars.length; i++) {
    const bar = {
      high: high[i]!,
      low: low[i]!,
      close: close[i]!,
      prevHigh: high[i - 1]!,
      prevLow: low[i - 1]!,
      prevClose: close[i - 1]!,
      prevPrevHigh: i > 1 ? high[i - 2]! : NaN,
      prevPrevLow: i > 1 ? low[i - 2]! : NaN,
    }
    state = sarStep(state, bar, settings)
    sar[i] = state.result
  }
  return toResult('SAR', { sar })
}
