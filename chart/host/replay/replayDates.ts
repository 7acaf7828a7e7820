// The dates of a replayed series, as "YYYY-MM-DD" in the instrument's own zone.
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { baseTimeframeOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { dateKeyOfDay, DAY_MS, dayOfDateKey, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { calendarPeriodOf, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import { instantOnDay, zoneOffsetMs } from '#packages/core/markets/zones/zoneOffset.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'

type Series = Pick<ChartSession, 'symbol' | 'timeframe' | 'candles'>

/** A negative index counts from the end. */
export function getDateAtIndex(series: Series, index: number): string | undefined {
  const bar = series.candles.at(index)
  return bar && dateKeyOfDay(dayOfBar(series, bar.time))
}

/** The same, with the time by which the crosshair names a bar that is shorter than a day. */
export function getMomentAtIndex(series: Series, index: number): string | undefined {
  const [date, bar] = [getDateAtIndex(series, index), series.candles.at(index)]
  if (!date || !bar || getMinutes(series.timeframe) * MINUTE_MS >= DAY_MS) return date
  const timeMs = resolveBarDisplayTime(bar.time, series.symbol, series.timeframe)
  const wallTimeMs = timeMs + zoneOffsetMs(timeMs, marketTimeZone(series.symbol))
  return `${date} ${new Date(wallTimeMs).toISOString().slice(11, 16)}`
}

/** Returns the first bar of the date, or the next one when there is none. Returns nothing for a text that is no date. */
export function barIndexOfDate(series: Series, date: string): number | undefined {
  const { candles, timeframe } = series
  const firstDay = periodStart(timeframe, dayOfDateKey(date))
  if (Number.isNaN(firstDay) || candles.length === 0) return undefined
  const lastBefore = lastIndexWhere(candles.length, (index) => dayOfBar(series, candles[index]!.time) < firstDay)
  return Math.min(lastBefore + 1, candles.length - 1)
}

/** Whether the date lies before every bar. */
export function beginsAfter(series: Series, date: string): boolean {
  const { candles, timeframe } = series
  const firstDay = periodStart(timeframe, dayOfDateKey(date))
  return !!candles[0] && periodStart(timeframe, dayOfBar(series, candles[0].time)) > firstDay
}

/** Returns the time with which the date begins, or its week, month, quarter or year where a bar is as long as that. */
export function startOfDate({ symbol, timeframe }: Series, date: string): number {
  return instantOnDay(periodStart(timeframe, dayOfDateKey(date)), 0, marketTimeZone(symbol))
}

function periodStart(timeframe: string, day: Day): Day {
  const period = calendarPeriodOf(timeframe)
  return period ? periodStartDay(day, period) : day
}

function dayOfBar({ symbol, timeframe }: Series, timeMs: number): Day {
  if (symbol && baseTimeframeOf(timeframe) === '1d') return tradingScheduleOf(symbol).dayOfDailyBar(timeMs)
  return Math.floor((timeMs + zoneOffsetMs(timeMs, marketTimeZone(symbol))) / DAY_MS)
}
