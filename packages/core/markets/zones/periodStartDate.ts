import { dateKeyOfDay, dateOfDay, dayOfDate, dayOfDateKey, weekdayOfDay, type Day } from './days.ts'

export const CALENDAR_PERIODS = ['1w', '1mo', '1q', '1y'] as const
export type CalendarPeriod = (typeof CALENDAR_PERIODS)[number]

export const PERIOD_MONTHS = { '1mo': 1, '1q': 3, '1y': 12 } as const

/** None for a timeframe that is not a week, month, quarter or year. `timeframe` is canonical. */
export function calendarPeriodOf(timeframe: string): CalendarPeriod | undefined {
  return CALENDAR_PERIODS.find((period) => period === timeframe)
}

/** The first date of the period that holds the date. A text that is no date comes back as it is. */
export function periodStartDate(dateKey: string, period: CalendarPeriod): string {
  const day = dayOfDateKey(dateKey)
  return Number.isNaN(day) ? dateKey : dateKeyOfDay(periodStartDay(day, period))
}

/** Returns the first day of the period. Weeks start on Monday. */
export function periodStartDay(day: Day, period: CalendarPeriod): Day {
  if (period === '1w') return day - ((weekdayOfDay(day) + 6) % 7)
  const { year, month } = dateOfDay(day)
  return dayOfDate(year, month - ((month - 1) % PERIOD_MONTHS[period]), 1)
}
