// The weekdays on which each exchange is closed, from its published calendar.
//
// The simulated prices are walked from one trading day to the next. A day that is opened or closed in the past would change
// every later price, and recorded trades, drawings and alerts would no longer fit. So a change of these rows may only
// concern days after the one on which it is committed, and a row that comes late keeps the days that have passed as they
// were. That is why the years before the first rows have no holidays.
//
// From 2028 on, `holidayRules.ts` stands in for a year that has no row yet.
import type { CountryMarket } from '#packages/core/markets/marketCode.ts'

/** Year to "MM-DD" dates, separated by blanks. */
export type DatesByYear = Readonly<Record<number, string>>

export const CN_HOLIDAYS: DatesByYear = {
  2025: '01-01 01-28 01-29 01-30 01-31 02-03 02-04 04-04 05-01 05-02 05-05 06-02 10-01 10-02 10-03 10-06 10-07 10-08',
  2026: '01-01 01-02 02-16 02-17 02-18 02-19 02-20 02-23 04-06 05-01 05-04 05-05 06-19 09-25 10-01 10-02 10-05 10-06 10-07',
  2027: '01-01 02-05 02-08 02-09 02-10 02-11 02-12 04-05 05-03 05-04 05-05 06-09 09-15 10-01 10-04 10-05 10-06 10-07',
}

export const HK_HOLIDAYS: DatesByYear = {
  2025: '01-01 01-29 01-30 01-31 04-04 04-18 04-21 05-01 05-05 07-01 10-01 10-07 10-29 12-25 12-26',
  2026: '01-01 02-17 02-18 02-19 04-03 04-06 04-07 05-01 05-25 06-19 07-01 10-01 10-19 12-25',
  2027: '01-01 02-08 02-09 03-26 03-29 04-05 05-13 06-09 07-01 09-16 10-01 10-08 12-27',
}

export const HK_HALF_DAYS: DatesByYear = {
  2025: '01-28 12-24 12-31',
  2026: '02-16 12-24 12-31',
  2027: '02-05 12-24 12-31',
}

export const US_HOLIDAYS: DatesByYear = {
  2025: '01-01 01-09 01-20 02-17 04-18 05-26 06-19 07-04 09-01 11-27 12-25',
  2026: '01-01 01-19 02-16 04-03 05-25 06-19 07-03 09-07 11-26 12-25',
  2027: '01-01 01-18 02-15 03-26 05-31 06-18 07-05 09-06 11-25 12-24',
}

export const US_HALF_DAYS: DatesByYear = {
  2025: '07-03 11-28 12-24',
  2026: '11-27 12-24',
  2027: '11-26',
}

export const CME_HOLIDAYS: DatesByYear = {
  2025: '01-01 04-18 06-19 07-04 11-27 12-25',
  2026: '01-01 04-03 06-19 07-03 11-26 12-25',
  2027: '01-01 03-26 06-18 07-05 11-25 12-24',
}

export const CME_HALF_DAYS: DatesByYear = {
  2025: '01-20 02-17 05-26 09-01',
  2026: '01-19 02-16 05-25 09-07',
  2027: '01-18 02-15 05-31 09-06',
}

export const COUNTRY_MARKET_HOLIDAYS: Readonly<Record<CountryMarket, DatesByYear>> = {
  JP: {
    2026: '01-01 01-02 01-12 02-11 02-23 03-20 04-29 05-04 05-05 05-06 07-20 08-11 09-21 09-22 09-23 10-12 11-03 11-23 12-31',
    2027: '01-01 01-11 02-11 02-23 03-22 04-29 05-03 05-04 05-05 07-19 08-11 09-20 09-23 10-11 11-03 11-23 12-31',
  },
  // The first rows of Korea, India and Taiwan for 2027 came after 1 January, on which all three had traded.
  KR: {
    2026: '01-01 02-16 02-17 02-18 03-02 05-01 05-05 05-25 06-03 07-17 08-17 09-24 09-25 10-05 10-09 12-25 12-31',
    2027: '02-08 02-09 03-01 05-05 05-13 07-19 08-16 09-14 09-15 09-16 10-04 10-11 12-27 12-31',
  },
  IN: {
    2026: '01-15 01-26 03-03 03-26 03-31 04-03 04-14 05-01 05-28 06-26 09-14 10-02 10-20 11-10 11-24 12-25',
    2027: '01-26 03-26 04-14',
  },
  TW: {
    2026: '01-01 02-12 02-13 02-16 02-17 02-18 02-19 02-20 02-27 04-03 04-06 05-01 06-19 07-10 09-25 09-28 10-09 10-26 12-25',
    2027: '02-02 02-03 02-04 02-05 02-08 02-09 02-10 03-01 04-05 04-06 04-30 06-09 09-15 09-28 10-11 10-25 12-24 12-31',
  },
}
