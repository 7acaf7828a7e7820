// A profile's hours by calendar date, split at midnight. `TradingSchedule` regroups them by trading date.
import { DayCache } from '#packages/core/markets/calendars/DayCache.ts'
import { calendarEntryOn } from '#packages/core/markets/calendars/holidayCalendars.ts'
import { dayOfDate, weekdayOfDay, type CalendarDate, type Day } from '#packages/core/markets/zones/days.ts'
import { WEEKDAY_KEYS } from '#packages/core/markets/zones/zonedDate.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { eveningOf, hasNightSessions, isNightHeld } from './futures/nightSession.ts'
import type { SessionProfile, SessionSegment, SessionWindow } from './SessionProfile.ts'

/** Well beyond the longest closing, the Spring Festival with both its weekends. */
export const LOOK_AHEAD_DAYS = 21

/** Several times the number of different hours among the built-in profiles. */
const MAX_SHARED_CACHES = 200

export type WindowCache = DayCache<readonly SessionWindow[]>

const windowCaches = new WeakMap<SessionProfile, WindowCache>()
const cachesByHours = new LruMap<string, WindowCache>(MAX_SHARED_CACHES)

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
    cache = sharedWindowCache(profile, 'calendarDate', (missing) =>
      segmentsOnDay(profile, missing).map((segment) => windowOfSegment(segment, missing, profile.timezone)),
    )
    windowCaches.set(profile, cache)
  }
  return cache.get(day)
}

/**
 * Each futures product has a profile of its own, but they keep only a few different hours. Profiles with equal hours
 * share one cache for each way of grouping the windows, which saves about 200 MB where all histories are walked.
 */
export function sharedWindowCache(
  { label, timezone, weeklySchedule }: SessionProfile,
  grouping: string,
  compute: (day: Day) => readonly SessionWindow[],
): WindowCache {
  const key = JSON.stringify([grouping, label, timezone, weeklySchedule])
  const cache = cachesByHours.get(key) ?? new DayCache(label, compute)
  cachesByHours.set(key, cache)
  return cache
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
