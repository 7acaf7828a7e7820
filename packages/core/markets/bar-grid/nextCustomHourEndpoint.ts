import { calendarEntryOn } from '#packages/core/markets/calendars/holidayCalendars.ts'
import type { SessionProfile, SessionSegment } from '#packages/core/markets/sessions/SessionProfile.ts'
import { instantOnDay, zonedDay, zonedMinute } from '#packages/core/markets/zones/zoneOffset.ts'

/** How long before the first end point an instant already belongs to the day's hour bars. */
const MINUTES_BEFORE_FIRST = 90

/** The next of the profile's `customHourEndpoints` on the instant's date. */
export function nextCustomHourEndpoint(
  { label, timezone, customHourEndpoints }: SessionProfile,
  timeMs: number,
): number | null {
  if (!customHourEndpoints?.length) return null
  const day = zonedDay(timeMs, timezone)
  const entry = calendarEntryOn(label, day)
  if (entry === 'closed') return null
  const endpoints = entry ? shorten(customHourEndpoints, entry) : customHourEndpoints
  const minute = zonedMinute(timeMs, timezone)
  if (minute < endpoints[0]! - MINUTES_BEFORE_FIRST) return null
  const next = endpoints.find((endpoint) => endpoint > minute)
  return next === undefined ? null : instantOnDay(day, next, timezone)
}

function shorten(endpoints: readonly number[], halfDay: readonly SessionSegment[]): number[] {
  const closeMinute = Math.max(...halfDay.map(({ endMinute }) => endMinute))
  return [...endpoints.filter((endpoint) => endpoint < closeMinute), closeMinute]
}
