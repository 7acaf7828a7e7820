// Windows from the segments of a session text, for callers that hold a text instead of a profile.
import { calendarEntryOn } from '#packages/core/markets/calendars/holidayCalendars.ts'
import { isExchangeOpenOn } from '#packages/core/markets/calendars/tradingDays.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { isWeekend, type Day } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { eveningOf, isNightHeld } from './futures/nightSession.ts'
import { getSessionProfile } from './profiles/getSessionProfile.ts'
import { resolveSessionProfile } from './profiles/resolveSessionProfile.ts'
import type { SessionInstrument, SessionSegment, SessionWindow } from './SessionProfile.ts'
import { LOOK_AHEAD_DAYS, weeklySegmentsOn, windowOfSegment } from './sessionWindows.ts'

/** The windows that end after the instant, over the look-ahead, in time order. */
export function sessionWindowsAround(
  instrument: SessionInstrument,
  timeMs: number,
  segments: readonly SessionSegment[],
  zone: string,
): SessionWindow[] {
  // Starts a day early because last evening's night may still be running. For copper at 09-30
  // 00:30, the window that ends at 01:00 belongs to the segment of 09-29.
  const firstDay = zonedDay(timeMs, zone) - 1
  // With 21 days of look-ahead this makes 23 days: yesterday, today and the 21 after it. The sort
  // at the end is needed because a futures text lists its night before the day segments of the
  // same date.
  return Array.from({ length: LOOK_AHEAD_DAYS + 2 }, (_, index) => firstDay + index)
    .flatMap((day) => segmentsHeldOn(instrument, day, segments).map((segment) => windowOfSegment(segment, day, zone)))
    .filter(({ endMs }) => endMs > timeMs)
    .toSorted((a, b) => a.startMs - b.startMs)
}

/** Whether one segment of the instrument's session text trades on the day. */
export function isMarketOpenOnDay(instrument: SessionInstrument, day: Day, segment: SessionSegment): boolean {
  const market = marketOf(instrument)
  if (market === 'FX') return isFxOpenOn(instrument, day)
  // This asks only whether the exchange trades on that date. The hours of a shortened day are cut
  // in `segmentsHeldOn`.
  if (market !== 'FUTURES') return isExchangeOpenOn(resolveSessionProfile({ market }), day)
  // A day segment has no evening and follows the stock calendar. A night is judged by the evening
  // it began on, since it may be dropped before a holiday although that date itself trades.
  const evening = eveningOf(segment, day)
  return evening === null
    ? !isWeekend(day) && isExchangeOpenOn('cn-stock', day)
    : isNightHeld('cn-futures-commodity', evening)
}

/** Ends past midnight are counted on from 1440. */
function segmentsHeldOn(
  instrument: SessionInstrument,
  day: Day,
  segments: readonly SessionSegment[],
): SessionSegment[] {
  // A segment that starts at or after the early close is dropped, and one that runs over it is
  // cut. With a US close at 13:00, "0930-1600" becomes 570 to 780.
  const closeMinute = earlyCloseMinute(marketOf(instrument), day)
  return segments
    .filter((segment) => segment.startMinute < closeMinute && isMarketOpenOnDay(instrument, day, segment))
    .map(({ startMinute, endMinute }) => ({
      startMinute,
      endMinute: Math.min(closeMinute, endMinute > startMinute ? endMinute : endMinute + MINUTES_PER_DAY),
    }))
}

/**
 * Infinity means no early close, so the comparison and the `Math.min` in `segmentsHeldOn` change
 * nothing. A closed day gets it too, because `isMarketOpenOnDay` already rejects that day.
 */
function earlyCloseMinute(market: MarketCode, day: Day): number {
  const entry = market === 'FX' ? undefined : calendarEntryOn(resolveSessionProfile({ market }), day)
  return entry && entry !== 'closed' ? Math.max(...entry.map(({ endMinute }) => endMinute)) : Infinity
}

/**
 * Weekdays count as open without a look at the schedule. A Saturday or Sunday needs weekly hours
 * in the instrument's own profile, as a coin has.
 */
function isFxOpenOn(instrument: SessionInstrument, day: Day): boolean {
  return !isWeekend(day) || weeklySegmentsOn(getSessionProfile({ ...instrument, market: 'FX' }), day).length > 0
}

/**
 * Uses the same fallback as `defaultSessionString`, so the text and the calendar agree for an
 * unknown market.
 */
function marketOf({ market }: SessionInstrument): MarketCode {
  return normalizeMarketCode(market) ?? 'SH'
}
