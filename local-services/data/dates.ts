/*
 * Date helpers: one writes a day in compact form, the other finds the last trading day whose final
 * session has ended.
 */
import type { TradingSchedule } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dateKeyOfDay, type Day } from '#packages/core/markets/zones/days.ts'

/** Formats a day as YYYYMMDD. */
export function compactDate(day: Day): string {
  return dateKeyOfDay(day).replaceAll('-', '')
}

/** The last trading day that is over. */
export function lastClose(schedule: TradingSchedule, nowMs: number): { day: Day; closeMs: number } {
  // A day without sessions counts as never closing, so `lastClose` then steps back to the previous
  // trading day.
  const closeOf = (day: Day) => schedule.windowsOf(day).at(-1)?.endMs ?? Infinity
  const today = schedule.tradingDayOf(nowMs)
  const day = closeOf(today) <= nowMs ? today : schedule.previousTradingDay(today)
  return { day, closeMs: closeOf(day) }
}
