import {
  hasRange,
  startAverageRange,
  stepAverageRange,
  type AverageRangeState,
} from '#chart/engine/series/derived/averageTrueRange.ts'
import { buildElements, ELEMENT_CAP, type ElementBuilder } from '#chart/engine/series/derived/ElementSeries.ts'
import { normalizeRenkoOptions, type RenkoOptions } from '#chart/engine/series/seriesOptions.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'

export interface RenkoBrick {
  open: number
  close: number
  high: number
  low: number
  /** The source bar's extremes, on the first and the last brick of its move. */
  wickHigh: number
  wickLow: number
  direction: 1 | -1
  size: number
  /** The bar that completed the brick. */
  sourceIndex: number
  time: number
  /** True when the live bar completed this brick, so that a later tick may undo it. */
  provisional: boolean
}

/**
 * The builder's state after the bars so far. It is flat, so that `{ ...state }` saves it before a bar that may still
 * change.
 */
interface RenkoState extends AverageRangeState {
  /** The newest brick's close, or the first bar's close until there is a brick. */
  reference: number
  trend: 1 | 0 | -1
}

/** The bricks that one bar completes, counted but not built: a tiny box size makes millions. */
interface RenkoRun {
  sourceIndex: number
  /** The first brick's open. */
  start: number
  count: number
  direction: 1 | -1
  size: number
}

export const RENKO_BUILDER: ElementBuilder<RenkoOptions, RenkoBrick, RenkoState, RenkoRun> = {
  cap: ELEMENT_CAP,
  start: startRenko,
  step(state, bars, index, options, runs) {
    const run = stepRenko(state, bars, index, options)
    if (run) runs.push(run)
  },
  countOf: (run) => run.count,
  elementOf: brickOfRun,
}

/** Returns the newest bricks up to the cap, oldest first. */
export function buildRenkoBricks(bars: BarColumns, options: Partial<RenkoOptions> = {}): RenkoBrick[] {
  return buildElements(RENKO_BUILDER, bars, normalizeRenkoOptions(options))
}

function brickOfRun(
  { sourceIndex, start, count, direction, size }: RenkoRun,
  age: number,
  bars: BarColumns,
  lastIndex: number,
): RenkoBrick {
  const open = start + (count - 1 - age) * direction * size
  const close = open + direction * size
  const high = Math.max(open, close)
  const low = Math.min(open, close)
  const isLast = age === 0
  const isFirst = age === Math.min(count, ELEMENT_CAP) - 1
  const isTop = direction === 1 ? isLast : isFirst
  const isBottom = direction === 1 ? isFirst : isLast
  return {
    open,
    close,
    high,
    low,
    wickHigh: isTop ? Math.max(high, bars.high[sourceIndex]!) : high,
    wickLow: isBottom ? Math.min(low, bars.low[sourceIndex]!) : low,
    direction,
    size,
    sourceIndex,
    time: bars.time[sourceIndex]!,
    provisional: sourceIndex === lastIndex,
  }
}

function startRenko(): RenkoState {
  return { reference: NaN, trend: 0, ...startAverageRange() }
}

/** Moves `state` past one bar. A bar with a missing price changes nothing. */
function stepRenko(state: RenkoState, bars: BarColumns, index: number, options: RenkoOptions): RenkoRun | undefined {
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
