import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

const MIN_BARS = 30
const MIN_RETURNS = 20
const BARS_PER_YEAR = 252

/** Returns the position at a bar: 1 for long, −1 for short, 0 for none. */
export type PositionRule = (index: number) => number

/**
 * The annualised Sharpe ratio of following the rule. A position that is taken on a bar earns the next bar's return. A
 * rule that cannot be judged, for too few bars or because it never holds a position, scores minus infinity.
 */
export function scoreSignalSharpe({ length, close }: BarColumns, positionAt: PositionRule): number {
  if (length < MIN_BARS) return -Infinity
  let held = 0
  let count = 0
  let sum = 0
  let squares = 0
  for (let i = 1; i < length; i++) {
    const before = close[i - 1]!
    if (!(before > 0) || Number.isNaN(close[i])) continue
    const earned = ((close[i]! - before) / before) * held
    count++
    sum += earned
    squares += earned * earned
    held = positionAt(i)
  }
  const mean = sum / count
  const deviation = Math.sqrt((squares - sum * mean) / (count - 1))
  return count >= MIN_RETURNS && deviation > 0 ? (mean / deviation) * Math.sqrt(BARS_PER_YEAR) : -Infinity
}
