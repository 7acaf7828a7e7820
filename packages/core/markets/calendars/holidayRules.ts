// The markets are simulated, so these rules are as short as a believable calendar allows. Single decisions of a government
// or an exchange can't be foreseen, and customs that concern one day in several years are left out.
import type { OverseasMarket } from '#packages/core/markets/marketCode.ts'
import { dayOfDate, isWeekend, weekdayOfDay, type Day } from '#packages/core/markets/zones/days.ts'
import { daysOfYear, movingHolidaysOf, weekdayOfMonth, type MovingHolidays } from './movingHolidays.ts'

export type CalendarMarket = 'CN' | 'CME' | OverseasMarket

interface Holidays {
  /** Each is closed on its own date. One on a weekend is lost. */
  staying?: Day[]
  /** From a Sunday, or a day that is closed already, they move to the next day that is neither. */
  moving?: Day[]
  /** They also move from a Saturday, to the Friday before it. */
  leaveSaturday?: true
  /** Where the market is open on them at all. */
  shortened?: Day[]
}

interface YearDates extends MovingHolidays {
  year: number
  /** Takes "MM-DD" dates, separated by blanks. */
  on: (dates: string) => Day[]
  monday: (month: number, count: number) => Day
}

const [SUNDAY, MONDAY, TUESDAY, THURSDAY, SATURDAY] = [0, 1, 2, 4, 6]

const AMERICAN_DATES = '01-01 06-19 07-04 12-25'

const HOLIDAYS: Record<CalendarMarket, (dates: YearDates) => Holidays> = {
  CN: ({ on, chineseNewYear, qingming, dragonBoat, midAutumn }) => ({
    staying: [
      ...daysFrom(chineseNewYear - 1, 8),
      ...on('05-01 05-02 05-03 05-04 05-05 10-01 10-02 10-03 10-04 10-05 10-06 10-07'),
      ...[...on('01-01'), qingming, dragonBoat, midAutumn].flatMap(withBridge),
    ],
  }),
  HK: ({ on, chineseNewYear, easter, qingming, buddhasBirthday, dragonBoat, midAutumn, chungYeung }) => ({
    moving: [
      ...on('01-01 05-01 07-01 10-01 12-25 12-26'),
      ...daysFrom(chineseNewYear, 3),
      easter - 2,
      easter + 1,
      qingming,
      buddhasBirthday,
      dragonBoat,
      midAutumn + 1,
      chungYeung,
    ],
    shortened: [chineseNewYear - 1, ...on('12-24 12-31')],
  }),
  US: (dates) => ({
    staying: [...americanMondays(dates), dates.easter - 2, dates.thanksgiving],
    moving: dates.on(AMERICAN_DATES),
    leaveSaturday: true,
    shortened: [dates.thanksgiving + 1, ...dates.on('07-03 12-24')],
  }),
  CME: (dates) => ({
    staying: [dates.easter - 2, dates.thanksgiving],
    moving: dates.on(AMERICAN_DATES),
    leaveSaturday: true,
    shortened: americanMondays(dates),
  }),
  JP: ({ year, on, monday }) => ({
    staying: on('01-01 01-02 01-03 12-31'),
    moving: [
      ...on('02-11 02-23 04-29 05-03 05-04 05-05 08-11 11-03 11-23'),
      monday(1, 2),
      monday(7, 3),
      monday(9, 3),
      monday(10, 2),
      // The equinoxes.
      ...on(year % 4 === 3 ? '03-21' : '03-20'),
      ...on(year % 4 === 0 ? '09-22' : '09-23'),
    ],
  }),
  KR: ({ on, chineseNewYear, midAutumn, buddhasBirthday }) => ({
    staying: on('01-01 05-01 06-06 12-31'),
    moving: [
      ...on('03-01 05-05 07-17 08-15 10-03 10-09 12-25'),
      ...daysFrom(chineseNewYear - 1, 3),
      ...daysFrom(midAutumn - 1, 3),
      buddhasBirthday,
    ],
  }),
  // Most of India's holidays follow religious calendars, and are left out.
  IN: ({ on, easter }) => ({ staying: [easter - 2, ...on('01-26 04-14 05-01 10-02 12-25')] }),
  TW: ({ on, chineseNewYear, qingming, dragonBoat, midAutumn }) => ({
    staying: daysFrom(chineseNewYear - 4, 9),
    moving: [...on('01-01 02-28 04-04 05-01 09-28 10-10 10-25 12-25'), qingming, dragonBoat, midAutumn],
    leaveSaturday: true,
  }),
}

/** The weekdays of a year on which a market is closed or closes early. None after the last year whose holidays are known. */
export function planHolidays(market: CalendarMarket, year: number): { closed: Day[]; shortened: Day[] } {
  const holidays = movingHolidaysOf(year)
  if (!holidays) return { closed: [], shortened: [] }
  const {
    staying,
    moving = [],
    leaveSaturday,
    shortened = [],
  } = HOLIDAYS[market]({
    ...holidays,
    year,
    on: (dates) => daysOfYear(year, dates),
    monday: (month, count) => weekdayOfMonth(year, month, MONDAY, count),
  })
  const closed = new Set(staying)
  // In whichever order they take the next free day, the same days are taken in the end.
  for (let day of moving) {
    if (leaveSaturday && weekdayOfDay(day) === SATURDAY) day--
    while (weekdayOfDay(day) === SUNDAY || closed.has(day)) day++
    closed.add(day)
  }
  const [first, last] = [dayOfDate(year, 1, 1), dayOfDate(year, 12, 31)]
  const isWeekdayThen = (day: Day) => !isWeekend(day) && day >= first && day <= last
  return {
    closed: [...closed].filter(isWeekdayThen),
    shortened: shortened.filter((day) => isWeekdayThen(day) && !closed.has(day)),
  }
}

function americanMondays({ monday }: YearDates): Day[] {
  const lastOfMay = monday(6, 1) - 7
  return [monday(1, 3), monday(2, 3), lastOfMay, monday(9, 1)]
}

function daysFrom(first: Day, count: number): Day[] {
  return Array.from({ length: count }, (_, index) => first + index)
}

/** Closes the Monday after a weekend, and a single working day between the holiday and a weekend. */
function withBridge(holiday: Day): Day[] {
  const distances: Record<number, number> = { [SATURDAY]: 2, [SUNDAY]: 1, [TUESDAY]: -1, [THURSDAY]: 1 }
  return [holiday, holiday + (distances[weekdayOfDay(holiday)] ?? 0)]
}
