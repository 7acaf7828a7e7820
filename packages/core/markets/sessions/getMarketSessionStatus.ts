/*
 * Tells whether an instrument's market is open at a given moment, why, and when it closes and
 * opens next. The instrument is resolved to a session profile, the moment to a day in that
 * profile's time zone, and the day to concrete trading windows. The latest window already begun
 * decides between open, buffer and closed, and only the closed case goes on to work out a reason.
 */
import { isHoliday } from '#packages/core/markets/calendars/holidayCalendars.ts'
import { DAY_MS, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { getSessionProfile } from './profiles/getSessionProfile.ts'
import type { SessionInstrument, SessionProfile, SessionProfileId } from './SessionProfile.ts'
import { joinedWindowEnd, nextSessionOpen, weeklySegmentsOn, windowsOnDay } from './sessionWindows.ts'

/** "weekend" is any wait of more than a day, the eve of a holiday too; "maintenance" any break between two windows. */
type SessionReason = 'open' | 'post-close-buffer' | 'holiday' | 'weekend' | 'pre-open' | 'closed' | 'maintenance'

export interface MarketSessionStatus {
  /** This is also true during the buffer after the close. */
  open: boolean
  reason: SessionReason
  /**
   * Set together with nextCloseMs, to the same value, and only while a window or its buffer runs.
   * In the buffer that close already lies in the past.
   */
  currentWindowEndMs?: number
  nextCloseMs?: number
  /** Absent for a market that never closes. */
  nextOpenMs?: number
  serverNowMs: number
  instrumentClass: SessionProfileId
}

export function getMarketSessionStatus(instrument: SessionInstrument, nowMs = Date.now()): MarketSessionStatus {
  const profile = getSessionProfile(instrument)
  const instrumentClass = profile.label
  if (profile.is247) return { open: true, reason: 'open', serverNowMs: nowMs, instrumentClass }

  const today = zonedDay(nowMs, profile.timezone)
  const bufferMs = (profile.postCloseBufferMinutes ?? 0) * MINUTE_MS
  // The search from the back finds the window in progress or the one that ended last, which relies
  // on windows sorted by start.
  const window = windowsOnDay(profile, today).findLast(({ startMs }) => startMs <= nowMs)
  if (!window || nowMs >= window.endMs + bufferMs) {
    const nextOpenMs = nextSessionOpen(profile, nowMs)
    const reason = closedReason(profile, today, nowMs, nextOpenMs)
    return { open: false, reason, nextOpenMs, serverNowMs: nowMs, instrumentClass }
  }

  const closeMs = joinedWindowEnd(profile, today, window)
  // Once trading has ended, the next open is sought from the end of the buffer, not from the
  // close.
  const isTrading = nowMs < closeMs
  return {
    open: true,
    reason: isTrading ? 'open' : 'post-close-buffer',
    currentWindowEndMs: closeMs,
    nextCloseMs: closeMs,
    nextOpenMs: nextSessionOpen(profile, isTrading ? closeMs : closeMs + bufferMs),
    serverNowMs: nowMs,
    instrumentClass,
  }
}

function closedReason(
  profile: SessionProfile,
  today: Day,
  nowMs: number,
  nextOpenMs: number | undefined,
): SessionReason {
  // The order of the checks matters, since several reasons can fit one moment. A holiday counts as
  // one only if no window is left on that day.
  const windows = windowsOnDay(profile, today)
  if (windows.length === 0 && isHoliday(profile.label, today)) return 'holiday'
  if (weeklySegmentsOn(profile, today).length === 0) return 'weekend'
  // After a Friday close at 16:00, a Monday open at 09:30 is 65.5 hours away and gives "weekend";
  // the 17.5 hours of an ordinary night fall through to "closed".
  if (nextOpenMs !== undefined && nextOpenMs - nowMs > DAY_MS) return 'weekend'
  if (!windows.some(({ startMs }) => startMs > nowMs)) return 'closed'
  // The check above guarantees a later window, so index 0 exists.
  return nowMs < windows[0]!.startMs ? 'pre-open' : 'maintenance'
}
