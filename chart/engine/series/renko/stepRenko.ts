import {
  hasRange,
  startAverageRange,
  stepAverageRange,
  type AverageRangeState,
} from '#chart/engine/series/derived/averageTrueRange.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'
import type { RenkoOptions } from './RenkoOptions.ts'

/**
 * All that the bars so far leave behind. Flat, so that `{ ...state }` keeps the state before a bar that may
 * still change.
 */
export interface RenkoState extends AverageRangeState {
  /** The newest brick's close; the first close until there is one. */
  reference: number
  trend: 1 | 0 | -1
}

/** The bricks that one bar completes, counted but not built: a tiny box size makes millions. */
export interface RenkoRun {
  sourceIndex: number
  /** The first brick's open. */
  start: number
  count: number
  direction: 1 | -1
  size: number
}

export function startRenko(): RenkoState {
  return { reference: NaN, trend: 0, ...startAverageRange() }
}

/** Moves `state` past one bar. A bar with a missing price changes nothing. */
export function stepRenko(
  state: RenkoState,
  bars: BarColumns,
  index: number,
  options: RenkoOptions,
): RenkoRun | undefined {
  const close = bars.close[index]!
  if (!hasRange(bars, index)) return undefined
  if (state.usableBarCount === 0) state.reference = close

  const previousRange = state.averageRange
  stepAverageRange(state, bars, index, options.atrPeriod)
  const size = boxSize(options, close, state.averageRange || previousRange)

  const direction = close > state.reference ? 1 : -1
  const boxes = Math.floor(snapToWhole(Math.abs(close - state.reference) / size))
  // A reversal starts at the newest brick's open, one box away.
  const passedBoxes = state.trend === -direction && !options.oneStepBack ? 1 : 0
  const count = boxes - passedBoxes
  if (count < 1 || count === Infinity) return undefined

  const start = state.reference + passedBoxes * direction * size
  state.reference = start + count * direction * size
  state.trend = direction
  return { sourceIndex: index, start, count, direction, size }
}

function boxSize(options: RenkoOptions, close: number, averageRange: number): number {
  const { mode, fixedSize } = options
  if (mode === 'fixed') return fixedSize
  if (mode === 'percent') return positiveOr((close * options.percentSize) / 100, fixedSize)
  return positiveOr((averageRange || fixedSize) * options.atrMultiplier, fixedSize)
}
