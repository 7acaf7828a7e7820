// A profile's hours by calendar date, split at midnight. `TradingSchedule` regroups them by trading date.
import { DayCache } from '#packages/core/markets/calendars/DayCache.ts'
import { calendarEntryOn } from '#packages/core/markets/calendars/holidayCalendars.ts'
import { dayOfDate, weekdayOfDay, type CalendarDate, type Day } from '#packages/core/markets/zones/days.ts'
import { WEEKDAY_KEYS } from '#packages/core/markets/zones/zonedDate.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { eveningOf, hasNightSessions, isNightHeld } from './futures/nightSession.ts'
import type { SessionProfile, SessionSegment, SessionWindow } from './SessionProfile.ts'

/** Well beyond the longest closing, the Spring Festival with both its weekends. */
export const LOOK_AHEAD_DAYS = 21

const windowCaches = new WeakMap<SessionProfile, DayCache<readonly SessionWindow[]>>()

export function sessionSegmentsForDate(profile: SessionProfile, date: CalendarDate): readonly SessionSegment[] {
  return segmentsOnDay(profile, dayOfDate(date.year, date.month, date.day))
}

/** The windows of the date that the profile's zone shows at the instant. */
export function sessionWindowsForDate(profile: SessionProfile, timeMs: number): readonly SessionWindow[] {
  return windowsOnDay(profile, zonedDay(timeMs, profile.timezone))
}

/**
 * Returns the first opening after the instant. A session that continues through midnight does not count as opening
 * there.
 */
export function nextSessionOpen(
  profile: SessionProfile,
  timeMs: number,
  dayLimit = LOOK_AHEAD_DAYS,
): number | undefined {
  const today = zonedDay(timeMs, profile.timezone)
  let previousEndMs = NaN
  for (let ahead = 0; ahead <= dayLimit; ahead++) {
    for (const { startMs, endMs } of windowsOnDay(profile, today + ahead)) {
      if (startMs > timeMs && startMs !== previousEndMs) return startMs
      previousEndMs = endMs
    }
  }
  return undefined
}

/** When trading next stops, for a window of the given day: its own end, or that of the windows that continue it. */
export function joinedWindowEnd(profile: SessionProfile, day: Day, window: SessionWindow): number {
  let closeMs = window.endMs
  for (let ahead = 0; ahead <= LOOK_AHEAD_DAYS; ahead++) {
    for (const { startMs, endMs } of windowsOnDay(profile, day + ahead)) {
      if (startMs > closeMs) return closeMs
      closeMs = Math.max(closeMs, endMs)
    }
  }
  return closeMs
}

export function windowsOnDay(profile: SessionProfile, day: Day): readonly SessionWindow[] {
  let cache = windowCaches.get(profile)
  if (!cache) {
    cache = new DayCache(profile.label, (missing) =>
      segmentsOnDay(profile, missing).map((segment) => windowOfSegment(segment, missing, profile.timezone)),
    )
    windowCaches.set(profile, cache)
  }
  return cache.get(day)
}

export function weeklySegmentsOn({ weeklySchedule }: SessionProfile, day: Day): readonly SessionSegment[] {
  const weekday = WEEKDAY_KEYS[weekdayOfDay(day)]
  return weekday ? weeklySchedule[weekday] : []
}

export function windowOfSegment({ startMinute, endMinute }: SessionSegment, day: Day, zone: string): SessionWindow {
  return { startMs: instantOnDay(day, startMinute, zone), endMs: instantOnDay(day, endMinute, zone) }
}

function segmentsOnDay(profile: SessionProfile, day: Day): readonly SessionSegment[] {
  const entry = calendarEntryOn(profile.label, day)
  if (entry === 'closed') return []
  const segments = entry ?? weeklySegmentsOn(profile, day)
  if (!hasNightSessions(profile.label)) return segments
  return segments.filter((segment) => {
    const evening = eveningOf(segment, day)
    return evening === null || isNightHeld(profile.label, evening)
  })
}
