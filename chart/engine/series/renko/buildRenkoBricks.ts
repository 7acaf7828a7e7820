import { ELEMENT_CAP, type ElementBuilder } from '#chart/engine/series/derived/ElementBuilder.ts'
import { buildElements } from '#chart/engine/series/derived/ElementSeries.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { normalizeRenkoOptions, type RenkoOptions } from './RenkoOptions.ts'
import { startRenko, stepRenko, type RenkoRun, type RenkoState } from './stepRenko.ts'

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
  /** Completed by the last bar, which may still take it back. */
  provisional: boolean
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

/** The newest bricks up to the cap, oldest first. */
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
