import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import { dateKeyOfDay, type Day } from '#packages/core/markets/zones/days.ts'
import { buildBuiltinCalendars, type CalendarEntry } from './builtinCalendars.ts'

/**
 * By "YYYY-MM-DD" in the profile's zone; other dates follow the weekly schedule. A registered calendar is never
 * changed: profiles share one, and caches notice an update by its being another object.
 */
export type HolidayCalendar = ReadonlyMap<string, CalendarEntry>

const calendars = new Map<string, HolidayCalendar>()
let replaced: ReadonlyMap<SessionProfileId, HolidayCalendar> = new Map()
onStartFresh(() => {
  calendars.clear()
  replaced = new Map()
})

/** Every read and replacement calls this first, so that no page or worker can forget it and trade on a holiday. */
export function registerBuiltinHolidayCalendars(): void {
  if (calendars.size > 0) return
  for (const [id, calendar] of buildBuiltinCalendars()) calendars.set(id, calendar)
}

export function registerHolidayCalendar(id: SessionProfileId, calendar: HolidayCalendar): void {
  registerBuiltinHolidayCalendars()
  calendars.set(id, calendar)
  replaced = new Map(replaced).set(id, calendar)
}

/** Returns the calendars that a worker must be told of. The map is another object after each registration. */
export function getReplacedHolidayCalendars(): ReadonlyMap<SessionProfileId, HolidayCalendar> {
  return replaced
}

export function getHolidayCalendar(id: SessionProfileId): HolidayCalendar | undefined {
  registerBuiltinHolidayCalendars()
  return calendars.get(id)
}

export function calendarEntryOn(id: SessionProfileId, day: Day): CalendarEntry | undefined {
  return getHolidayCalendar(id)?.get(dateKeyOfDay(day))
}

export function isHoliday(id: SessionProfileId, day: Day): boolean {
  return calendarEntryOn(id, day) === 'closed'
}
