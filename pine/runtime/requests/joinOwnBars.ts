import { copyBars, createBarColumns, sliceBars, writeBars, type Column } from '#packages/core/bars/BarColumns.ts'
import { barAt } from '#packages/core/markets/bar-grid/barGrid.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import type { PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'
import {
  closeTimeReader,
  isCoarserTimeframe,
  isIntraday,
  resampleCandles,
  timeBeforeFirstBar,
  type TimedBars,
} from './barTimes.ts'

/** Two sums of the same trades may differ in their last digits. */
const VOLUME_TOLERANCE = 1e-9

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
  return resampleCandles(continueWith(closed, barsAfter(closed, known)), timeframe)
}

/** What the chart shows beyond the closed bars, in their timeframe. */
function barsAfter(closed: TimedBars, chart: TimedBars): TimedBars {
  const lastClose = closed.closeTimes.at(-1)!
  const newer = closingAfter(chart, lastClose)
  // An hour that ends after the daily close holds trades after the regular hours, which still belong to that day.
  const mayCross = isIntraday(closed.timeframe) || isCoarserTimeframe(closed.timeframe, chart.timeframe)
  if (mayCross && newer.bars.time[0]! < lastClose)
    return resampleCandles(cutOffClosed(newer, closed, chart), closed.timeframe)
  const joined = resampleCandles(chart, closed.timeframe)
  const { length, time } = joined.bars
  const closeTimeOf = closeTimeReader(chart.instrument, joined.timeframe.period)
  return slice(joined, lastIndexWhere(length, (index) => closeTimeOf(time[index]!) <= lastClose) + 1, length)
}

/**
 * The first of the newer bars began before the last closed one ended, like a week of which two days are over. It now
 * begins where that one ends, and keeps only what it has beyond the closed ones. Its open is not known, so it takes the
 * last close. Its high and low count where no closed bar has reached them.
 */
function cutOffClosed(newer: TimedBars, closed: TimedBars, chart: TimedBars): TimedBars {
  const first = chart.bars.length - newer.bars.length
  const startOf = (index: number) => chart.closeTimes[index - 1] ?? timeBeforeFirstBar(chart)
  // Volumes can be compared from where a bar of each began together: with 90 minutes and hours, that is every second one.
  let common = first
  while (common > 0 && !closed.closeTimes.includes(startOf(common))) common--
  const whole = sumOf(chart.bars.volume.subarray(common, first + 1))
  const volume = whole - sumOf(closingAfter(closed, startOf(common)).bars.volume)

  const open = closed.bars.close.at(-1)!
  const [high, low, close] = [newer.bars.high[0]!, newer.bars.low[0]!, newer.bars.close[0]!]
  // In the evening nothing has come after the day that has closed, and the next may belong to another month.
  const hasTraded = whole > 0 ? volume > whole * VOLUME_TOLERANCE : close !== open
  if (!hasTraded) return slice(newer, 1, newer.bars.length)

  const inside = closingAfter(closed, startOf(first)).bars
  const bars = copyBars(newer.bars)
  bars.time[0] = timeAfter(closed)
  bars.open[0] = open
  bars.high[0] = inside.high.every((price) => price < high) ? high : Math.max(open, close)
  bars.low[0] = inside.low.every((price) => price > low) ? low : Math.min(open, close)
  bars.volume[0] = volume
  return { ...newer, bars }
}

/** The time of the bar that follows the last one. */
function timeAfter({ bars, timeframe, instrument, closeTimes }: TimedBars): number {
  const lastClose = closeTimes.at(-1)!
  if (!instrument) return lastClose
  const schedule = tradingScheduleOf(instrument)
  if (isIntraday(timeframe)) return barAt(schedule, lastClose, timeframe.seconds / 60).startMs
  return schedule.dailyBarTime(schedule.nextTradingDay(schedule.dayOfDailyBar(bars.time.at(-1)!)))
}

function closingAfter(series: TimedBars, time: number): TimedBars {
  const { length } = series.closeTimes
  return slice(series, lastIndexWhere(length, (index) => series.closeTimes[index]! <= time) + 1, length)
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

function sumOf(column: Column): number {
  return column.reduce((sum, value) => sum + (value || 0), 0)
}
