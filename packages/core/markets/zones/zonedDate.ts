/*
 * Converts between instants and the calendar date and time that a zone's wall clock shows. An
 * instant is moved by the zone's offset and then read with the UTC getters of a `Date`, so the
 * machine's own zone plays no part. The way back goes through `instantOnDay`, which settles
 * skipped and repeated times.
 */
import { dayOfDate, DAY_MS, MINUTE_MS, twoDigits, type CalendarDate } from './days.ts'
import { instantOnDay, zoneOffsetMs } from './zoneOffset.ts'

/**
 * In the order of `getUTCDay`, where Sunday is 0.
 */
const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'] as const
/** The keys are indexed by the result of `weekdayOfDay`. */
export const WEEKDAY_KEYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'] as const

type Weekday = (typeof WEEKDAYS)[number]
export type WeekdayKey = (typeof WEEKDAY_KEYS)[number]

interface ZonedDateParts extends CalendarDate {
  hour: number
  minute: number
  weekday: Weekday
}

export interface ZonedDateTimeParts {
  yyyy: number
  mm: string
  dd: string
  hh: string
  mi: string
}

export function zonedDateParts(timeMs: number, zone: string): ZonedDateParts {
  return partsOfWallTime(timeMs + zoneOffsetMs(timeMs, zone))
}

/** Returns null for an unknown zone or an invalid time. */
export function zonedDateTimeParts(timeMs: number, zone: string): ZonedDateTimeParts | null {
  try {
    const { year, month, day, hour, minute } = zonedDateParts(timeMs, zone)
    // Only an unknown zone throws. An invalid time comes through as NaN in each numeric part, so
    // it needs this check.
    if (Number.isNaN(year)) return null
    return { yyyy: year, mm: twoDigits(month), dd: twoDigits(day), hh: twoDigits(hour), mi: twoDigits(minute) }
  } catch {
    return null
  }
}

export function zonedWallTimeToMs({ year, month, day }: CalendarDate, minutes: number, zone: string): number {
  return instantOnDay(dayOfDate(year, month, day), minutes, zone)
}

/** The same wall-clock time some calendar days away. Every zone has the same calendar, so the zone changes nothing. */
export function shiftZonedDate(parts: ZonedDateParts, _zone: string, days: number): ZonedDateParts {
  // The day may leave its month: 9 March less 9 days is day 0 of March, which becomes 28 February.
  const day = dayOfDate(parts.year, parts.month, parts.day + days)
  return partsOfWallTime(day * DAY_MS + (parts.hour * 60 + parts.minute) * MINUTE_MS)
}

function partsOfWallTime(wallMs: number): ZonedDateParts {
  const date = new Date(wallMs)
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth() + 1,
    day: date.getUTCDate(),
    hour: date.getUTCHours(),
    minute: date.getUTCMinutes(),
    weekday: WEEKDAYS[date.getUTCDay()]!,
  }
}
