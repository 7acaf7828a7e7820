import type { CalendarEntry } from '#packages/core/markets/calendars/builtinCalendars.ts'
import {
  getHolidayCalendar,
  isHoliday,
  registerHolidayCalendar,
} from '#packages/core/markets/calendars/holidayCalendars.ts'
import { setCnRuntimeTradingDays, setHkRuntimeTradingDays } from '#packages/core/markets/calendars/tradingDays.ts'
import type { SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import { dateKeyOfDay, isWeekend, type Day } from '#packages/core/markets/zones/days.ts'

/** What a loaded calendar says about each day. "open" does not lengthen a day that is known as a half day. */
type DayRulings = ReadonlyMap<Day, CalendarEntry | 'open'>

const OPEN_DAY_LISTS = new Map<SessionProfileId, (openDates: string[]) => void>([
  ['cn-stock', setCnRuntimeTradingDays],
  ['hk-stock', setHkRuntimeTradingDays],
])

/** Changes only the days that have a ruling, so that a partial answer cannot drop a known holiday. */
export function amendCalendars(profiles: readonly SessionProfileId[], rulings: DayRulings): void {
  for (const id of profiles) {
    const calendar = new Map(getHolidayCalendar(id))
    for (const [day, ruling] of rulings) {
      // Weekends are skipped: marking a Saturday "closed" would cut Friday's night session off at midnight.
      if (isWeekend(day)) continue
      const date = dateKeyOfDay(day)
      if (ruling !== 'open') calendar.set(date, ruling)
      else if (calendar.get(date) === 'closed') calendar.delete(date)
    }
    registerHolidayCalendar(id, calendar)
    OPEN_DAY_LISTS.get(id)?.(openDatesOf(id, [...rulings.keys()]))
  }
}

export function daysFrom(first: Day, last: Day): Day[] {
  return Array.from({ length: last - first + 1 }, (_, index) => first + index)
}

/** Reads the open dates from the amended calendar. The loaded list may have holes, which would count as closed days. */
function openDatesOf(id: SessionProfileId, ruledDays: Day[]): string[] {
  return daysFrom(Math.min(...ruledDays), Math.max(...ruledDays))
    .filter((day) => !isWeekend(day) && !isHoliday(id, day))
    .map(dateKeyOfDay)
}
