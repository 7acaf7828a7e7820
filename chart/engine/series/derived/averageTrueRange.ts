import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'

const DEFAULT_PERIOD = 14

export interface AverageRangeState {
  usableBarCount: number
  previousClose: number
  averageRange: number
}

export function startAverageRange(): AverageRangeState {
  return { usableBarCount: 0, previousClose: NaN, averageRange: 0 }
}

export function hasRange({ high, low, close }: BarColumns, index: number): boolean {
  return Number.isFinite(high[index]! + low[index]! + close[index]!)
}

/**
 * Adds a bar that passes `hasRange`. The average is a plain mean until the period is full, and Wilder's from then on.
 */
export function stepAverageRange(state: AverageRangeState, bars: BarColumns, index: number, period: number): void {
  const high = bars.high[index]!
  const low = bars.low[index]!
  const previousClose = state.usableBarCount === 0 ? bars.close[index]! : state.previousClose
  const trueRange = Math.max(high - low, Math.abs(high - previousClose), Math.abs(low - previousClose))
  const length = Math.min(++state.usableBarCount, period)
  state.averageRange = (state.averageRange * (length - 1) + trueRange) / length
  state.previousClose = bars.close[index]!
}

/** A bar with a missing price repeats the average before it. */
export function computeAverageTrueRange(bars: BarColumns, period: number): Column {
  const length = Math.max(1, Math.floor(positiveOr(period, DEFAULT_PERIOD)))
  const state = startAverageRange()
  const averages = new Float64Array(bars.length)
  for (let i = 0; i < bars.length; i++) {
    if (hasRange(bars, i)) stepAverageRange(state, bars, i, length)
    averages[i] = state.averageRange
  }
  return averages
}
