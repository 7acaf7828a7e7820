// Where intraday bars start and end. A length that fits into each window of the day is cut from the start of each; a
// longer one runs over the trading day. Commodity futures have the exchanges' own grid, UTC days follow the clock.
import { eveningOf } from '#packages/core/markets/sessions/futures/nightSession.ts'
import type { SessionProfile, SessionWindow } from '#packages/core/markets/sessions/SessionProfile.ts'
import type { TradingSchedule } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { DAY_MS, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { cutAcrossBreaks, cutByClock, cutWithinWindow } from './cutBar.ts'

interface DayBars {
  starts: Float64Array
  ends: Float64Array
}

/** The lengths that commodity exchanges run through their breaks, though they would fit between them. */
const COMMODITY_MINUTES_ACROSS_BREAKS: ReadonlySet<number> = new Set([30, 60])

const NO_BAR: SessionWindow = { startMs: NaN, endMs: NaN }

/** The bars of a trading date in time order; none on a closed one. */
export function barsOfDay(schedule: TradingSchedule, day: Day, minutes: number): DayBars {
  const starts: number[] = []
  const ends: number[] = []
  let bar = barFrom(schedule, day, -Infinity, minutes)
  while (bar) {
    starts.push(bar.startMs)
    ends.push(bar.endMs)
    bar = barFrom(schedule, day, bar.endMs, minutes)
  }
  return { starts: new Float64Array(starts), ends: new Float64Array(ends) }
}

/**
 * Returns the bar that holds the instant, or the next bar when the instant lies between two. An invalid time gives NaN.
 */
export function barAt(schedule: TradingSchedule, timeMs: number, minutes: number): SessionWindow {
  const day = schedule.tradingDayOf(timeMs)
  return (
    barFrom(schedule, day, timeMs, minutes) ??
    barFrom(schedule, schedule.nextTradingDay(day), timeMs, minutes) ??
    NO_BAR
  )
}

/** Returns the last bar that starts before the instant. An invalid time gives NaN. */
export function barBefore(schedule: TradingSchedule, timeMs: number, minutes: number): SessionWindow {
  const day = schedule.tradingDayOf(timeMs)
  const window =
    schedule.windowsOf(day).findLast(({ startMs }) => startMs < timeMs) ??
    schedule.windowsOf(schedule.previousTradingDay(day)).at(-1)
  return window ? barAt(schedule, Math.min(timeMs, window.endMs) - 1, minutes) : NO_BAR
}

/** The bar of the day's first open instant from `timeMs` on. */
function barFrom(schedule: TradingSchedule, day: Day, timeMs: number, minutes: number): SessionWindow | undefined {
  const lengthMs = Math.round(minutes * MINUTE_MS)
  if (!(lengthMs > 0)) throw new RangeError(`A bar cannot be ${minutes} minutes long`)
  const windows = schedule.windowsOf(day)
  const window = windows.find(({ endMs }) => endMs > timeMs)
  if (!window) return undefined
  const openMs = Math.max(timeMs, window.startMs)
  if (schedule.dayKind === 'utc') return cutByClock(windows, openMs, lengthMs, day * DAY_MS)
  if (schedule.profile.label === 'cn-futures-commodity' && COMMODITY_MINUTES_ACROSS_BREAKS.has(minutes)) {
    // A day after a holiday has no night session, but its bars must still end at the usual times.
    const hadNight = windows[0]!.startMs < schedule.dailyBarTime(day)
    return cutAcrossBreaks(windows, openMs, lengthMs, hadNight ? 0 : usualNightMs(schedule.profile))
  }
  const fits = windows.every(({ startMs, endMs }) => lengthMs <= endMs - startMs)
  return fits ? cutWithinWindow(window, openMs, lengthMs) : cutAcrossBreaks(windows, openMs, lengthMs)
}

/**
 * Returns the length of an ordinary night session. Tuesday is the sample day because its schedule has both halves of
 * one: the hours after Monday's midnight, and its own evening.
 */
function usualNightMs({ weeklySchedule }: SessionProfile): number {
  return weeklySchedule.tue
    .filter((segment) => eveningOf(segment, 0) !== null)
    .reduce((sumMs, { startMinute, endMinute }) => sumMs + (endMinute - startMinute) * MINUTE_MS, 0)
}
