/** A calendar date as the number of days since 1970-01-01. It belongs to no zone, and the next date is `day + 1`. */
export type Day = number

export interface CalendarDate {
  year: number
  /** The month runs from 1 to 12. */
  month: number
  day: number
}

export const SECOND_MS = 1000
export const MINUTE_MS = 60 * SECOND_MS
export const HOUR_MS = 60 * MINUTE_MS
export const DAY_MS = 24 * HOUR_MS

const SUNDAY = 0
const SATURDAY = 6
const WEEKDAY_OF_DAY_ZERO = 4

/** A month or day out of range runs on into the following ones. */
export function dayOfDate(year: number, month: number, day: number): Day {
  return Date.UTC(year, month - 1, day) / DAY_MS
}

export function dateOfDay(day: Day): CalendarDate {
  const date = new Date(day * DAY_MS)
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1, day: date.getUTCDate() }
}

export function calendarDateKey(year: number, month: number, day: number): string {
  return `${year}-${twoDigits(month)}-${twoDigits(day)}`
}

export function dateKeyOfDay(day: Day): string {
  const date = dateOfDay(day)
  return calendarDateKey(date.year, date.month, date.day)
}

/** Reads YYYY-MM-DD or YYYYMMDD. NaN unless the text names a real date. */
export function dayOfDateKey(text: string): Day {
  const match = /^(\d{4})-?(\d\d)-?(\d\d)$/.exec(text)
  if (!match) return NaN
  const day = dayOfDate(Number(match[1]), Number(match[2]), Number(match[3]))
  return dateKeyOfDay(day) === `${match[1]}-${match[2]}-${match[3]}` ? day : NaN
}

/** 0 is Sunday, 6 Saturday. */
export function weekdayOfDay(day: Day): number {
  return (((day + WEEKDAY_OF_DAY_ZERO) % 7) + 7) % 7
}

export function isWeekend(day: Day): boolean {
  const weekday = weekdayOfDay(day)
  return weekday === SATURDAY || weekday === SUNDAY
}

/** The nearest Monday to Friday after (1) or before (-1) the day. */
export function adjacentWeekday(day: Day, direction: 1 | -1): Day {
  let found = day + direction
  while (isWeekend(found)) found += direction
  return found
}

export function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}
