/*
 * Turns the opening stamp of a daily or longer bar into its first trading day, finds the last
 * trading day from there, and takes the end of that day's last window. Calendar periods look back
 * from the start of the next period; other timeframes count trading days forward.
 */
import type { TradingSchedule } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { CUSTOM_TIMEFRAME_MAX_VALUE } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { dateOfDay, dayOfDate, type Day } from '#packages/core/markets/zones/days.ts'
import { calendarPeriodOf, PERIOD_MONTHS, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'

/** The close of a daily or longer bar: the end of the last window of its last trading day. */
export function periodCloseTime(schedule: TradingSchedule, timeframe: string, openMs: number): number {
  const lastDay = lastTradingDay(schedule, normalizeTimeframe(timeframe), firstTradingDay(schedule, openMs))
  // A day without windows has no close, which gives NaN.
  return schedule.windowsOf(lastDay).at(-1)?.endMs ?? NaN
}

function firstTradingDay(schedule: TradingSchedule, openMs: number): Day {
  // A US daily bar is stamped 00:00 UTC, when New York may still be trading the day before.
  const stampedDay = schedule.dayOfDailyBar(openMs)
  const day = schedule.dailyBarTime(stampedDay) === openMs ? stampedDay : schedule.tradingDayOf(openMs)
  // If the day is closed or has already ended at `openMs`, the bar begins on the next trading day.
  return schedule.windowsOf(day).some(({ endMs }) => endMs > openMs) ? day : schedule.nextTradingDay(day)
}

function lastTradingDay(schedule: TradingSchedule, timeframe: string, firstDay: Day): Day {
  const nextPeriod = nextPeriodStart(timeframe, firstDay)
  // Looking back from the next period skips holidays and weekends at the end of this one.
  if (nextPeriod !== null) return schedule.previousTradingDay(nextPeriod)
  // The cap keeps a huge count from running the loop for ever. The first day already counts, so
  // three days take two steps.
  const dayCount = Math.min(getMinutes(timeframe) / MINUTES_PER_DAY, CUSTOM_TIMEFRAME_MAX_VALUE)
  let day = firstDay
  for (let counted = 1; counted < dayCount; counted++) day = schedule.nextTradingDay(day)
  return day
}

/** Returns null for the timeframes that count trading days. */
function nextPeriodStart(timeframe: string, day: Day): Day | null {
  const custom = splitCustomTimeframe(timeframe)
  const period = custom?.unit === 'W' ? '1w' : custom?.unit === 'M' ? '1mo' : calendarPeriodOf(timeframe)
  if (!period) return null
  const count = custom?.count ?? 1
  // Longer counts run from the period that holds `day`, not from a fixed grid: three months from
  // February end with April.
  const start = periodStartDay(day, period)
  if (period === '1w') return start + 7 * count
  const { year, month } = dateOfDay(start)
  // The month may pass December here, so `dayOfDate` must carry it into the next year.
  return dayOfDate(year, month + PERIOD_MONTHS[period] * count, 1)
}
