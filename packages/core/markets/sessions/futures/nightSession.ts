import { isHoliday } from '#packages/core/markets/calendars/holidayCalendars.ts'
import type {
  SessionProfile,
  SessionProfileId,
  SessionSegment,
} from '#packages/core/markets/sessions/SessionProfile.ts'
import {
  adjacentWeekday,
  dayOfDate,
  isWeekend,
  type CalendarDate,
  type Day,
} from '#packages/core/markets/zones/days.ts'

/** No day session opens from 18:00 on, and no night runs past 03:00. */
export const EVENING_FROM_MINUTE = 1080
const SMALL_HOURS_UNTIL_MINUTE = 180

export function hasNightSessions(id: SessionProfileId): boolean {
  return id === 'cn-futures-commodity' || id === 'cn-futures-sge'
}

/** Whether a night session opens on the evening of the date. */
export function hasNightSessionOnDate({ label }: Pick<SessionProfile, 'label'>, date: CalendarDate): boolean {
  return isNightHeld(label, dayOfDate(date.year, date.month, date.day))
}

/** A night session belongs to the next weekday, so it is not held on the evening before a holiday. */
export function isNightHeld(id: SessionProfileId, evening: Day): boolean {
  return !isWeekend(evening) && !isHoliday(id, evening) && !isHoliday(id, adjacentWeekday(evening, 1))
}

/** The day on whose evening this segment's night opened; null for a segment of the day session. */
export function eveningOf({ startMinute, endMinute }: SessionSegment, day: Day): Day | null {
  if (startMinute >= EVENING_FROM_MINUTE) return day
  return startMinute === 0 && endMinute <= SMALL_HOURS_UNTIL_MINUTE ? day - 1 : null
}
