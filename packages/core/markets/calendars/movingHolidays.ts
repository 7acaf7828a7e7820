import { dayOfDate, weekdayOfDay, type Day } from '#packages/core/markets/zones/days.ts'

/** The holidays that have another date in each year. */
export interface MovingHolidays {
  chineseNewYear: Day
  qingming: Day
  buddhasBirthday: Day
  dragonBoat: Day
  midAutumn: Day
  chungYeung: Day
  easter: Day
  thanksgiving: Day
}

/**
 * Chinese New Year, Buddha's birthday, Dragon Boat, Mid-Autumn and Chung Yeung, worked out from the new moons in Beijing.
 * `Intl` can't replace them: its Chinese New Year is a day off in 2027 and 2030.
 */
const DATES_BY_MOON: Readonly<Record<number, string>> = {
  2025: '01-29 05-05 05-31 10-06 10-29',
  2026: '02-17 05-24 06-19 09-25 10-18',
  2027: '02-06 05-13 06-09 09-15 10-08',
  2028: '01-26 05-02 05-28 10-03 10-26',
  2029: '02-13 05-20 06-16 09-22 10-16',
  2030: '02-03 05-09 06-05 09-12 10-05',
  2031: '01-23 05-28 06-24 10-01 10-24',
  2032: '02-11 05-16 06-12 09-19 10-12',
  2033: '01-31 05-06 06-01 09-08 10-01',
  2034: '02-19 05-25 06-20 09-27 10-20',
  2035: '02-08 05-15 06-10 09-16 10-09',
  2036: '01-28 05-03 05-30 10-04 10-27',
  2037: '02-15 05-22 06-18 09-24 10-17',
  2038: '02-04 05-11 06-07 09-13 10-07',
  2039: '01-24 04-30 05-27 10-02 10-26',
  2040: '02-12 05-18 06-14 09-20 10-14',
}

/** After it, no exchange has a holiday. */
export const LAST_KNOWN_YEAR = Math.max(...Object.keys(DATES_BY_MOON).map(Number))

const THURSDAY = 4

/** Undefined for a year whose holidays aren't known. */
export function movingHolidaysOf(year: number): MovingHolidays | undefined {
  const dates = DATES_BY_MOON[year]
  if (!dates) return undefined
  const days = daysOfYear(year, dates) as [Day, Day, Day, Day, Day]
  const [chineseNewYear, buddhasBirthday, dragonBoat, midAutumn, chungYeung] = days
  return {
    chineseNewYear,
    // In leap years and the years after them, the sun is there a day earlier.
    qingming: dayOfDate(year, 4, year % 4 < 2 ? 4 : 5),
    buddhasBirthday,
    dragonBoat,
    midAutumn,
    chungYeung,
    easter: easterOf(year),
    thanksgiving: weekdayOfMonth(year, 11, THURSDAY, 4),
  }
}

/** From "MM-DD" dates, separated by blanks. */
export function daysOfYear(year: number, dates: string): Day[] {
  return dates.split(' ').map((date) => dayOfDate(year, Number(date.slice(0, 2)), Number(date.slice(3))))
}

/** "The third Monday of January": 0 is Sunday, and the count begins at 1. */
export function weekdayOfMonth(year: number, month: number, weekday: number, count: number): Day {
  const first = dayOfDate(year, month, 1)
  return first + ((weekday - weekdayOfDay(first) + 7) % 7) + 7 * (count - 1)
}

/** The Sunday after the first full moon of spring, as the churches reckon it for the years from 1900 to 2199. */
function easterOf(year: number): Day {
  const placeInCycle = year % 19
  const reckoned = (19 * placeInCycle + 24) % 30
  const isLate = reckoned === 29 || (reckoned === 28 && placeInCycle > 10)
  const fullMoon = dayOfDate(year, 3, 21) + reckoned - (isLate ? 1 : 0)
  return fullMoon + 7 - weekdayOfDay(fullMoon)
}
