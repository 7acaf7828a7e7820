// The markets are simulated, so these rules are as short as a believable calendar allows. Single decisions of a government
// or an exchange can't be foreseen, and customs that concern one day in several years are left out.
import type { OverseasMarket } from '#packages/core/markets/marketCode.ts'
import { dayOfDate, isWeekend, weekdayOfDay, type Day } from '#packages/core/markets/zones/days.ts'
import { movingHolidaysOf, weekdayOfMonth, type MovingHolidays } from './movingHolidays.ts'

export type CalendarMarket = 'CN' | 'CME' | OverseasMarket

interface Holidays {
  /** Each is closed on its own date. One on a weekend is lost. */
  staying: Day[]
  /** From a Sunday, or a day that is closed already, they move to the next day that is neither. */
  moving?: Day[]
  /** They also move from a Saturday, to the Friday before it. */
  leaveSaturday?: true
  /** Where the market is open on them at all. */
  shortened?: Day[]
}

interface YearDates extends MovingHolidays {
  year: number
  on: (month: number, day: number) => Day
  monday: (month: number, count: number) => Day
}

const [SUNDAY, MONDAY, TUESDAY, THURSDAY, SATURDAY] = [0, 1, 2, 4, 6]

const HOLIDAYS: Record<CalendarMarket, (dates: YearDates) => Holidays> = {
  CN: ({ on, chineseNewYear, qingming, dragonBoat, midAutumn }) => ({
    staying: [
      ...daysFrom(chineseNewYear - 1, 8),
      ...daysFrom(on(5, 1), 5),
      ...daysFrom(on(10, 1), 7),
      ...[on(1, 1), qingming, dragonBoat, midAutumn].flatMap(withBridge),
    ],
  }),
  HK: ({ on, chineseNewYear, easter, qingming, buddhasBirthday, dragonBoat, midAutumn, chungYeung }) => ({
    staying: [],
    moving: [
      on(1, 1),
      ...daysFrom(chineseNewYear, 3),
      easter - 2,
      easter + 1,
      qingming,
      on(5, 1),
      buddhasBirthday,
      dragonBoat,
      on(7, 1),
      midAutumn + 1,
      on(10, 1),
      chungYeung,
      on(12, 25),
      on(12, 26),
    ],
    shortened: [chineseNewYear - 1, on(12, 24), on(12, 31)],
  }),
  US: (dates) => ({
    staying: [...americanMondays(dates), dates.easter - 2, dates.thanksgiving],
    moving: americanDates(dates),
    leaveSaturday: true,
    shortened: [dates.on(7, 3), dates.thanksgiving + 1, dates.on(12, 24)],
  }),
  CME: (dates) => ({
    staying: [dates.easter - 2, dates.thanksgiving],
    moving: americanDates(dates),
    leaveSaturday: true,
    shortened: americanMondays(dates),
  }),
  JP: ({ year, on, monday }) => ({
    staying: [...daysFrom(on(1, 1), 3), on(12, 31)],
    moving: [
      monday(1, 2),
      on(2, 11),
      on(2, 23),
      // The spring equinox.
      on(3, year % 4 === 3 ? 21 : 20),
      on(4, 29),
      ...daysFrom(on(5, 3), 3),
      monday(7, 3),
      on(8, 11),
      monday(9, 3),
      // The autumn equinox.
      on(9, year % 4 === 0 ? 22 : 23),
      monday(10, 2),
      on(11, 3),
      on(11, 23),
    ],
  }),
  KR: ({ on, chineseNewYear, midAutumn, buddhasBirthday }) => ({
    staying: [on(1, 1), on(5, 1), on(6, 6), on(12, 31)],
    moving: [
      ...daysFrom(chineseNewYear - 1, 3),
      ...daysFrom(midAutumn - 1, 3),
      on(3, 1),
      on(5, 5),
      buddhasBirthday,
      on(7, 17),
      on(8, 15),
      on(10, 3),
      on(10, 9),
      on(12, 25),
    ],
  }),
  // Most of India's holidays follow religious calendars, and are left out.
  IN: ({ on, easter }) => ({ staying: [on(1, 26), easter - 2, on(4, 14), on(5, 1), on(10, 2), on(12, 25)] }),
  TW: ({ on, chineseNewYear, qingming, dragonBoat, midAutumn }) => ({
    staying: daysFrom(chineseNewYear - 4, 9),
    moving: [
      on(1, 1),
      on(2, 28),
      on(4, 4),
      qingming,
      on(5, 1),
      dragonBoat,
      midAutumn,
      on(9, 28),
      on(10, 10),
      on(10, 25),
      on(12, 25),
    ],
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
    on: (month, day) => dayOfDate(year, month, day),
    monday: (month, count) => weekdayOfMonth(year, month, MONDAY, count),
  })
  const closed = new Set(staying)
  const isFree = (day: Day) => weekdayOfDay(day) !== SUNDAY && !closed.has(day)
  // Those that needn't move come first, since the others may only take what these leave.
  const displaced: Day[] = []
  for (const date of moving) {
    const day = leaveSaturday && weekdayOfDay(date) === SATURDAY ? date - 1 : date
    if (isFree(day)) closed.add(day)
    else displaced.push(day)
  }
  for (let day of displaced) {
    while (!isFree(day)) day++
    closed.add(day)
  }
  const [first, last] = [dayOfDate(year, 1, 1), dayOfDate(year, 12, 31)]
  const isWeekdayThen = (day: Day) => !isWeekend(day) && day >= first && day <= last
  return {
    closed: [...closed].filter(isWeekdayThen).toSorted((a, b) => a - b),
    shortened: shortened.filter((day) => isWeekdayThen(day) && !closed.has(day)),
  }
}

function americanMondays({ monday }: YearDates): Day[] {
  const lastOfMay = monday(6, 1) - 7
  return [monday(1, 3), monday(2, 3), lastOfMay, monday(9, 1)]
}

function americanDates({ on }: YearDates): Day[] {
  return [on(1, 1), on(6, 19), on(7, 4), on(12, 25)]
}

function daysFrom(first: Day, count: number): Day[] {
  return Array.from({ length: count }, (_, index) => first + index)
}

/** Closes the Monday after a weekend, and a single working day between the holiday and a weekend. */
function withBridge(holiday: Day): Day[] {
  const bridges: Record<number, Day> = {
    [SATURDAY]: holiday + 2,
    [SUNDAY]: holiday + 1,
    [TUESDAY]: holiday - 1,
    [THURSDAY]: holiday + 1,
  }
  const bridge = bridges[weekdayOfDay(holiday)]
  return bridge === undefined ? [holiday] : [holiday, bridge]
}
