import {
  hasRange,
  startAverageRange,
  stepAverageRange,
  type AverageRangeState,
} from '#chart/engine/series/derived/averageTrueRange.ts'
import type { SlottedElement } from '#chart/engine/series/derived/DerivedDisplayCache.ts'
import { buildElements, ELEMENT_CAP, type ElementBuilder } from '#chart/engine/series/derived/ElementSeries.ts'
import { normalizeSeriesOptions, type RangeOptions } from '#chart/engine/series/seriesOptions.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'

export interface RangeBar extends SlottedElement {
  direction: 1 | -1
  /** True when the live bar completed this range bar, so that a later tick may undo it. */
  provisional: boolean
}

interface RangeState extends AverageRangeState {
  /** The newest range bar's close. */
  reference: number
}

interface RangeRun {
  sourceIndex: number
  start: number
  count: number
  /** The distance from a range bar's open to its close. It is negative for falling ones. */
  step: number
}

export const RANGE_BUILDER: ElementBuilder<RangeOptions, RangeBar, RangeState, RangeRun> = {
  cap: ELEMENT_CAP,
  start: () => ({ reference: NaN, ...startAverageRange() }),
  step: stepRange,
  countOf: (run) => run.count,
  elementOf: barOfRun,
}

/** Returns the newest range bars up to the cap, oldest first. */
export function buildRangeBars(bars: BarColumns, options: Partial<RangeOptions> = {}): RangeBar[] {
  return buildElements(RANGE_BUILDER, bars, normalizeSeriesOptions('range', options))
}

/** Processes one bar. The order in which it reached its high and low is unknown, so it is assumed to rise first. */
function stepRange(state: RangeState, bars: BarColumns, index: number, options: RangeOptions, runs: RangeRun[]): void {
  if (!hasRange(bars, index)) return
  if (state.usableBarCount === 0) state.reference = positiveOr(bars.open[index], bars.close[index]!)
  stepAverageRange(state, bars, index, options.atrPeriod)
  const { mode, rangeSize, atrMultiplier } = options
  const size = mode === 'fixed' ? rangeSize : positiveOr(state.averageRange * atrMultiplier, rangeSize)
  moveTowards(state, bars.high[index]!, size, index, runs)
  moveTowards(state, bars.low[index]!, -size, index, runs)
}

function moveTowards(state: RangeState, price: number, step: number, sourceIndex: number, runs: RangeRun[]): void {
  const count = Math.floor(snapToWhole((price - state.reference) / step))
  if (count < 1 || count === Infinity) return
  runs.push({ sourceIndex, start: state.reference, count, step })
  state.reference += count * step
}

function barOfRun(
  { sourceIndex, start, count, step }: RangeRun,
  age: number,
  bars: BarColumns,
  lastIndex: number,
): RangeBar {
  const open = start + (count - 1 - age) * step
  const close = open + step
  const top = Math.max(open, close)
  const bottom = Math.min(open, close)
  const size = Math.abs(step)
  return {
    open,
    close,
    high: clamp(bars.high[sourceIndex]!, top, top + size),
    low: clamp(bars.low[sourceIndex]!, bottom - size, bottom),
    direction: step > 0 ? 1 : -1,
    sourceIndex,
    time: bars.time[sourceIndex]!,
    provisional: sourceIndex === lastIndex,
  }
}
