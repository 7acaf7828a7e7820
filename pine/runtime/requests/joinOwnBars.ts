import { createBarColumns, sliceBars, writeBars } from '#packages/core/bars/BarColumns.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import type { PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'
import { closeTimeReader, resampleCandles, type TimedBars } from './barTimes.ts'

/** What the host has read of the chart's instrument. */
interface SuppliedBars {
  /** Of the requested timeframe, or of one that it can be built from. */
  longer?: TimedBars | undefined
  /** Of the chart's timeframe, from before its first bar. */
  earlier?: TimedBars | undefined
}

/**
 * The bars of the chart's instrument in a longer timeframe. They are the supplied ones, so that a script reads the same
 * however few bars the chart has. Only what came after them is joined from the chart's. Without any, all of them are.
 */
export function joinOwnBars(
  chart: TimedBars,
  timeframe: PineTimeframeInfo,
  { longer, earlier }: SuppliedBars,
): TimedBars {
  const known = earlier ? continueWith(earlier, chart) : chart
  // The last bar shows the newest period, so one that closes later would be the future.
  const closed = longer && upToClose(longer, chart.closeTimes.at(-1)!)
  if (!closed?.bars.length) return resampleCandles(known, timeframe)
  const joined = resampleCandles(known, closed.timeframe)
  const closeTimeOf = closeTimeReader(chart.instrument, joined.timeframe.period)
  const lastClose = closed.closeTimes.at(-1)!
  const { length, time } = joined.bars
  const firstNewer = lastIndexWhere(length, (index) => closeTimeOf(time[index]!) <= lastClose) + 1
  return resampleCandles(continueWith(closed, slice(joined, firstNewer, length)), timeframe)
}

function upToClose(series: TimedBars, closeTime: number): TimedBars {
  const { closeTimes } = series
  return slice(series, 0, lastIndexWhere(closeTimes.length, (index) => closeTimes[index]! <= closeTime) + 1)
}

/** The older bars from before the first newer one, and then the newer ones. */
function continueWith(older: TimedBars, newer: TimedBars): TimedBars {
  const firstTime = newer.bars.time[0] ?? Infinity
  const { time } = older.bars
  const kept = slice(older, 0, lastIndexWhere(time.length, (index) => time[index]! < firstTime) + 1)
  const bars = createBarColumns(kept.bars.length + newer.bars.length)
  writeBars(bars, 0, kept.bars)
  writeBars(bars, kept.bars.length, newer.bars)
  return { ...older, bars, closeTimes: Float64Array.from([...kept.closeTimes, ...newer.closeTimes]) }
}

function slice(series: TimedBars, start: number, end: number): TimedBars {
  return { ...series, bars: sliceBars(series.bars, start, end), closeTimes: series.closeTimes.subarray(start, end) }
}
