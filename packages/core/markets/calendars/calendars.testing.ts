import { onTestFinished } from 'vitest'
import { SESSION_PROFILE_TABLE } from '#packages/core/markets/sessions/profiles/sessionProfileTable.ts'
import { getHolidayCalendar, registerHolidayCalendar } from './holidayCalendars.ts'
import { setCnRuntimeTradingDays, setHkRuntimeTradingDays } from './tradingDays.ts'

/** Test files share the calendars. A profile that had none and was given one is left with an empty one. */
export function restoreCalendarsAfterTest(): void {
  const saved = Object.values(SESSION_PROFILE_TABLE).map(({ label }) => ({
    label,
    calendar: getHolidayCalendar(label),
  }))
  onTestFinished(() => {
    for (const { label, calendar } of saved) {
      if (getHolidayCalendar(label) !== calendar) registerHolidayCalendar(label, calendar ?? new Map())
    }
    setCnRuntimeTradingDays([])
    setHkRuntimeTradingDays([])
  })
}
