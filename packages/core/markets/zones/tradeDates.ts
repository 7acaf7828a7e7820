// A trade date is written "YYYY-MM-DD" on screens and in records, and "YYYYMMDD" in the reference datasets.
import { dateKeyOfDay, dateOfDay, dayOfDateKey, type CalendarDate } from './days.ts'
import { BEIJING_TIME_ZONE } from './marketTimeZone.ts'
import { zonedDateParts } from './zonedDate.ts'
import { zonedDay } from './zoneOffset.ts'

/** Takes either form and returns "YYYYMMDD", or the empty text when the text names no real date. */
export function compactTradeDate(text: string): string {
  return dashedTradeDate(text).replaceAll('-', '')
}

/** Takes either form and returns "YYYY-MM-DD", or the empty text when the text names no real date. */
export function dashedTradeDate(text: string): string {
  const day = dayOfDateKey(text.trim())
  return Number.isNaN(day) ? '' : dateKeyOfDay(day)
}

/** The date of an instant in China, "YYYYMMDD". */
export function tradeDateKeyOfTime(timeMs: number): string {
  const day = zonedDay(timeMs, BEIJING_TIME_ZONE)
  return Number.isNaN(day) ? '' : compactTradeDate(dateKeyOfDay(day))
}

export function parseTradeDate(text: string): CalendarDate | undefined {
  const day = dayOfDateKey(text.trim())
  return Number.isNaN(day) ? undefined : dateOfDay(day)
}

export function formatCompactDate({ year, month, day }: CalendarDate): string {
  return [year, month, day].map((part, index) => String(part).padStart(index === 0 ? 4 : 2, '0')).join('')
}

/** The "YYYY-MM-DD" so many calendar days later. A text that is no date comes back as it is. */
export function shiftDateText(date: string, days: number): string {
  const day = dayOfDateKey(date)
  return Number.isNaN(day) ? date : dateKeyOfDay(day + days)
}

export function chinaClockParts(timeMs: number) {
  return zonedDateParts(timeMs, BEIJING_TIME_ZONE)
}
