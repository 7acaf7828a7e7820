import { growthOf } from '#packages/core/training/summarizeTrainingRounds.ts'
import type { EquityMark, TrainingRoundSummary } from '#packages/core/training/TrainingRun.ts'

/** What an account went through in some stretch of trading, as multiples of its value at the beginning. */
export interface AccountPath {
  /** Its value at the end. */
  value: number
  low: number
  high: number
  /** The largest fall from a peak, as a fraction of the peak. */
  drawdown: number
}

export const UNTOUCHED: AccountPath = { value: 1, low: 1, high: 1, drawdown: 0 }

/** Follows the marks of one round. */
export function pathOf(marks: readonly EquityMark[]): AccountPath {
  const path = { ...UNTOUCHED }
  for (const { returnRate } of marks) {
    path.value = growthOf(returnRate)
    path.low = Math.min(path.low, path.value)
    path.high = Math.max(path.high, path.value)
    path.drawdown = Math.max(path.drawdown, 1 - path.value / path.high)
  }
  return path
}

/** One stretch after the other. A fall that runs across both is found, too. */
export function joinPaths(first: AccountPath, second: AccountPath): AccountPath {
  return {
    value: first.value * second.value,
    low: Math.min(first.low, first.value * second.low),
    high: Math.max(first.high, first.value * second.high),
    drawdown: Math.max(first.drawdown, second.drawdown, 1 - (first.value * second.low) / first.high),
  }
}

/** As well as ended rounds tell it, for sessions that were begun before there were paths. */
export function roughPathOf(rounds: readonly TrainingRoundSummary[]): AccountPath {
  const paths = rounds.map(({ accountReturnRate, maxDrawdown }) => {
    const value = growthOf(accountReturnRate ?? 0)
    return { value, low: Math.min(1, value), high: Math.max(1, value), drawdown: maxDrawdown }
  })
  return paths.reduce(joinPaths, UNTOUCHED)
}
