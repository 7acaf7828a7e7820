/*
 * Builds the holiday calendars, each a map from a date key such as `2026-10-01` to a closed day or
 * to shortened hours. Listed dates go in first, then the rules fill the later years that have no
 * row of closed days. Profiles of one market share a single map, and the country markets join only
 * in the global edition.
 */
import { byEdition } from '#packages/core/markets/edition.ts'
import { COUNTRY_MARKETS, type CountryMarket } from '#packages/core/markets/marketCode.ts'
import {
  profileOfCountry,
  type SessionProfileId,
  type SessionSegment,
} from '#packages/core/markets/sessions/SessionProfile.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import {
  CME_HALF_DAYS,
  CME_HOLIDAYS,
  CN_HOLIDAYS,
  COUNTRY_MARKET_HOLIDAYS,
  HK_HALF_DAYS,
  HK_HOLIDAYS,
  US_HALF_DAYS,
  US_HOLIDAYS,
  type DatesByYear,
} from './closedDays.ts'
import { planHolidays, type CalendarMarket } from './holidayRules.ts'
import { LAST_KNOWN_YEAR } from './movingHolidays.ts'

/** A closed day, or the segments that replace the weekly schedule on a shortened one. */
export type CalendarEntry = 'closed' | readonly SessionSegment[]

export const CN_PROFILES: readonly SessionProfileId[] = [
  'cn-stock',
  'cn-futures-cffex',
  'cn-futures-commodity',
  'cn-futures-sge',
]
export const US_PROFILES: readonly SessionProfileId[] = ['us-stock-rth', 'us-stock-extended']
/** The markets that trade round the clock from Sunday to Friday, New York time. */
export const CME_PROFILES: readonly SessionProfileId[] = [
  'cme-metals',
  'cme-energy',
  'cme-grains',
  'cme-index',
  'intl-metals-spot',
  'intl-energy-spot',
  'forex-spot',
]

/**
 * From 09:30 to 12:10 without a lunch break; the one segment replaces the whole weekly schedule of
 * that date.
 */
export const HK_HALF_DAY: readonly SessionSegment[] = [{ startMinute: 570, endMinute: 730 }]
/**
 * From 09:30 to 13:00, for the extended profile too.
 */
export const US_HALF_DAY: readonly SessionSegment[] = [{ startMinute: 570, endMinute: 780 }]
/**
 * From midnight to 13:30.
 */
const CME_HALF_DAY: readonly SessionSegment[] = [{ startMinute: 0, endMinute: 810 }]

/** The first year in which the rules stand in for a missing row. In those before it, prices exist already. */
const FIRST_RULED_YEAR = 2028

interface BuiltinCalendar {
  profiles: readonly SessionProfileId[]
  rules: CalendarMarket
  closed: DatesByYear
  /**
   * Without this, the market has no short days, and those that the rules plan are ignored.
   */
  shortened?: { dates: DatesByYear; segments: readonly SessionSegment[] }
}

const BUILTIN_CALENDARS: readonly BuiltinCalendar[] = [
  { profiles: CN_PROFILES, rules: 'CN', closed: CN_HOLIDAYS },
  {
    profiles: ['hk-stock'],
    rules: 'HK',
    closed: HK_HOLIDAYS,
    shortened: { dates: HK_HALF_DAYS, segments: HK_HALF_DAY },
  },
  {
    profiles: US_PROFILES,
    rules: 'US',
    closed: US_HOLIDAYS,
    shortened: { dates: US_HALF_DAYS, segments: US_HALF_DAY },
  },
  {
    profiles: CME_PROFILES,
    rules: 'CME',
    closed: CME_HOLIDAYS,
    shortened: { dates: CME_HALF_DAYS, segments: CME_HALF_DAY },
  },
  ...byEdition({ cn: [], global: COUNTRY_MARKETS.map(calendarOfCountry) }),
]

/**
 * `DayCache` notices a new calendar by its identity, so changing a map in place would leave old
 * days in the cache, and would reach the other profiles that share it.
 */
export function buildBuiltinCalendars(): [SessionProfileId, ReadonlyMap<string, CalendarEntry>][] {
  return BUILTIN_CALENDARS.flatMap((builtin) => {
    const calendar = buildCalendar(builtin)
    return builtin.profiles.map((id): [SessionProfileId, typeof calendar] => [id, calendar])
  })
}

/**
 * This must stay a function declaration: `BUILTIN_CALENDARS` calls it further up while the module
 * loads, which works only because declarations are hoisted.
 */
export function calendarOfCountry(market: CountryMarket): BuiltinCalendar {
  return { profiles: [profileOfCountry(market)], rules: market, closed: COUNTRY_MARKET_HOLIDAYS[market] }
}

export function buildCalendar({ rules, closed, shortened }: BuiltinCalendar): ReadonlyMap<string, CalendarEntry> {
  // Later entries win, so a date in both tables counts as shortened.
  const calendar = new Map([
    ...entriesOf(closed, 'closed'),
    ...(shortened ? entriesOf(shortened.dates, shortened.segments) : []),
  ])
  for (let year = FIRST_RULED_YEAR; year <= LAST_KNOWN_YEAR; year++) {
    // A row of closed days switches the rules off for its whole year, short days included. A new
    // row must therefore be complete.
    if (closed[year]) continue
    const planned = planHolidays(rules, year)
    for (const day of planned.closed) calendar.set(dateKeyOfDay(day), 'closed')
    if (shortened) for (const day of planned.shortened) calendar.set(dateKeyOfDay(day), shortened.segments)
  }
  return calendar
}

/**
 * Dates are split at single spaces, so a row `01-01 12-25` for 2028 gives the keys `2028-01-01`
 * and `2028-12-25`. They must have the same form as those of `dateKeyOfDay`, or planned and listed
 * dates would not meet.
 */
function entriesOf(table: DatesByYear, entry: CalendarEntry): [string, CalendarEntry][] {
  return Object.entries(table).flatMap(([year, dates]) =>
    dates.split(' ').map((date): [string, CalendarEntry] => [`${year}-${date}`, entry]),
  )
}
