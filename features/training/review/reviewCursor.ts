import { aggregateBarsToTimeframe, bucketStartTime } from '#features/training/session/barBuckets.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'

/**
 * How the bars of a question map to those of the chart, which may be longer. The cursor always stands on a bar of the
 * question. A longer bar shows once all of its parts have been reached, so that it tells nothing of what comes.
 */
export interface ReviewCursorModel {
  /** How many bars the chart can show of the question. */
  total: number
  minCursor: number
  /** How many of the chart's bars are complete at the cursor. */
  doneAt: (cursor: number) => number
  /** Where the cursor stands when the chart's bar has just been completed. */
  cursorAt: (viewIndex: number) => number
  next: (cursor: number) => number
  prev: (cursor: number) => number
  viewIndexOf: (cursor: number) => number
  /** The question's bars that the step to this cursor has shown. */
  stepRange: (cursor: number) => readonly [from: number, to: number]
}

export function reviewCursorModel(
  bars: readonly Pick<Candle, 'time'>[],
  baseTimeframe: string,
  viewTimeframe: string,
): ReviewCursorModel {
  const bucketOf = reviewBucketOf(baseTimeframe, viewTimeframe) ?? ((time: number) => time)
  const buckets = bars.map(({ time }) => bucketOf(time))
  const ends = buckets.flatMap((bucket, index) => (bucket === buckets[index + 1] ? [] : index))
  const last = Math.max(0, bars.length - 1)
  const keep = (cursor: number) => clamp(Math.round(cursor), 0, last)
  const endAt = (viewIndex: number) => ends[clamp(Math.round(viewIndex), 0, Math.max(0, ends.length - 1))] ?? 0
  const doneAt = (cursor: number) => lastIndexWhere(ends.length, (index) => ends[index]! <= keep(cursor)) + 1
  const viewIndexOf = (cursor: number) => {
    const done = doneAt(cursor)
    return ends[done - 1] === keep(cursor) ? done - 1 : Math.min(done, ends.length - 1)
  }
  return {
    total: ends.length,
    minCursor: endAt(0),
    doneAt,
    cursorAt: endAt,
    next: (cursor) => endAt(doneAt(cursor)),
    prev: (cursor) => (doneAt(cursor) >= 2 ? endAt(doneAt(cursor) - 2) : Math.min(keep(cursor), endAt(0))),
    viewIndexOf,
    stepRange(cursor) {
      const to = keep(cursor)
      const done = doneAt(to)
      if (ends[done - 1] !== to) return [to, to]
      return [done >= 2 ? endAt(done - 2) + 1 : 0, to]
    },
  }
}

/** Finds the chart's bar for a time of the question. Null when the chart shows the question's own bars. */
export function reviewBucketOf(baseTimeframe: string, viewTimeframe: string): ((time: number) => number) | null {
  return viewTimeframe === baseTimeframe ? null : (time) => bucketStartTime(time, viewTimeframe)
}

interface ReviewView {
  bars: readonly Candle[]
  baseTimeframe: string
  viewTimeframe: string
  cursor: number
}

/** What the chart shows of the question at the cursor. Null while not even its first bar is complete. */
export function reviewViewBars({ bars, baseTimeframe, viewTimeframe, cursor }: ReviewView): readonly Candle[] | null {
  const { doneAt } = reviewCursorModel(bars, baseTimeframe, viewTimeframe)
  const count = doneAt(cursor)
  if (bars.length === 0 || count === 0) return null
  if (viewTimeframe === baseTimeframe) return bars.slice(0, count)
  return aggregateBarsToTimeframe(bars.slice(0, cursor + 1), viewTimeframe).slice(0, count)
}
