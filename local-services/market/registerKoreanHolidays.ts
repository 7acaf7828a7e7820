import { buildCalendar, calendarOfCountry } from '#packages/core/markets/calendars/builtinCalendars.ts'
import { getHolidayCalendar, registerHolidayCalendar } from '#packages/core/markets/calendars/holidayCalendars.ts'

/** Until then, Korea has traded on every weekday in the mainland edition. Other days would change the prices that exist. */
const FIRST_DATE = '2027-01-01'

/**
 * In the mainland edition, no Korean calendar is built in: its page asks the data service for it. So the simulated markets
 * bring it along, on every thread that has them.
 */
export function registerKoreanHolidays(): void {
  if (getHolidayCalendar('kr-stock-rth')) return
  const holidays = [...buildCalendar(calendarOfCountry('KR'))].filter(([date]) => date >= FIRST_DATE)
  registerHolidayCalendar('kr-stock-rth', new Map(holidays))
}
