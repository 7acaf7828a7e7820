/*
 * Holds the holiday rules against the published rows of the years that have both. Each market's
 * planned days are compared in both directions, closed and shortened days apart, and the
 * differences of all markets are gathered into two lists. Missing days must be exactly those named
 * in the table, while a planned day that was not published fails the test.
 */
import { expect, test } from 'vitest'
import { dateKeyOfDay, type Day } from '#packages/core/markets/zones/days.ts'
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

const PUBLISHED: [CalendarMarket, closed: DatesByYear, shortened?: DatesByYear][] = [
  ['CN', CN_HOLIDAYS],
  ['HK', HK_HOLIDAYS, HK_HALF_DAYS],
  ['US', US_HOLIDAYS, US_HALF_DAYS],
  ['CME', CME_HOLIDAYS, CME_HALF_DAYS],
  ['JP', COUNTRY_MARKET_HOLIDAYS.JP],
  ['KR', COUNTRY_MARKET_HOLIDAYS.KR],
  ['TW', COUNTRY_MARKET_HOLIDAYS.TW],
]

// The rules close the mainland from 10-01 to 10-07, and Mid-Autumn 2025 falls on 10-06 within
// that, so nothing yields the published 10-08.
test.each([
  { year: 2025, lacking: ['CN 10-08', 'US 01-09'] },
  {
    year: 2026,
    lacking: ['JP 09-22', 'KR 06-03', 'KR 08-17', 'KR 10-05', 'TW 02-12', 'TW 07-10'],
  },
])('the rules give the published days of $year, but for those of a single year', ({ year, lacking }) => {
  const compare = (market: string, published: string | undefined, planned: Day[]) => {
    const dates = published?.split(' ') ?? []
    // A market without a row for the year, such as Japan in 2025, is left out. Otherwise all its
    // planned days would count as superfluous.
    const given = published ? planned.map((day) => dateKeyOfDay(day).slice('2025-'.length)) : []
    return {
      lacking: dates.filter((date) => !given.includes(date)).map((date) => `${market} ${date}`),
      superfluous: given.filter((date) => !dates.includes(date)).map((date) => `${market} ${date}`),
    }
  }
  const compared = PUBLISHED.flatMap(([market, closed, shortened]) => {
    const planned = planHolidays(market, year)
    return [
      compare(market, closed[year], planned.closed),
      compare(`${market} shortened`, shortened?.[year], planned.shortened),
    ]
  })
  expect({
    lacking: compared.flatMap((one) => one.lacking),
    superfluous: compared.flatMap((one) => one.superfluous),
  }).toEqual({ lacking, superfluous: [] })
})
