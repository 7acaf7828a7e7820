import type { TrackedBars } from '#analysis/worker/AdvancedIndicatorWorkerPool.ts'
import { COLUMN_NAMES, toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'

/** The bars that a replay wants analysed in place of the chart's. They never change: each step brings new ones. */
export interface ReplayedBars extends TrackedBars {
  /** How many of the last bars are still forming. */
  formingCount: number
}

export function toReplayedBars(candles: readonly Candle[]): ReplayedBars {
  const { length } = candles
  // Most replays show no analysis, and should not pay for a copy of all their bars at every step.
  let columns: BarColumns | undefined
  const columnOf = (name: (typeof COLUMN_NAMES)[number]) => (columns ??= toBarColumns(candles))[name]
  return {
    length,
    get time() {
      return columnOf('time')
    },
    get open() {
      return columnOf('open')
    },
    get high() {
      return columnOf('high')
    },
    get low() {
      return columnOf('low')
    },
    get close() {
      return columnOf('close')
    },
    get volume() {
      return columnOf('volume')
    },
    formingCount: length - 1 - candles.findLastIndex(({ _factState }) => _factState !== 'forming'),
    mark: () => ({ generation: 0, version: 0, length }),
    firstChangedSince: (mark) => (mark ? length : 0),
  }
}

/** Judges by the length and the two ends, which is all that the steps of a replay can change. */
export function holdsSameBars(bars: ReplayedBars | undefined, candles: readonly Candle[]): boolean {
  const last = candles.at(-1)
  if (!bars || !last) return !bars && !last
  return (
    bars.length === candles.length &&
    bars.time[0] === candles[0]!.time &&
    COLUMN_NAMES.every((field) => Object.is(bars[field].at(-1), last[field]))
  )
}
