/*
 * Checks the arithmetic of days, weeks, months and seasons at the edges where it is easily wrong:
 * clock changes, dates that don't exist, and a week across the turn of the year.
 */
import { expect, test } from 'vitest'
import { dateKeyOfDay, dayOfDate, dayOfDateKey, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { DrillCalendar } from './DrillCalendar.ts'
import { parsePeriodKey, periodKeyOf, seasonOf } from './periods.ts'

test.each([
  { date: '2027-03-14', hours: 23 },
  { date: '2027-11-07', hours: 25 },
  { date: '2027-07-01', hours: 24 },
])('a day of $hours hours in New York ends at midnight', ({ date, hours }) => {
  const day = dayOfDateKey(date)
  let nowMs = 0
  const noDocuments = () => ({ get: () => undefined }) as never
  const calendar = new DrillCalendar(noDocuments, () => nowMs, 'America/New_York')
  const [startMs, endMs] = [calendar.startOf(day), calendar.startOf(day + 1)]
  // Sets the clock, then asks the calendar, which reads `nowMs` through its callback.
  const dayAt = (ms: number) => dateKeyOfDay(((nowMs = ms), calendar.today))
  // The last millisecond before each midnight and the midnight itself, so a day taken as a fixed
  // 24 hours would fail.
  expect({ hours: (endMs - startMs) / HOUR_MS, days: [startMs - 1, startMs, endMs - 1, endMs].map(dayAt) }).toEqual({
    hours,
    days: [day - 1, day, day, day + 1].map(dateKeyOfDay),
  })
})

test.each([
  ['day', '2026-02-29', undefined],
  ['week', '2026-12-31', '2026-12-28'],
  ['month', '2026-12', '2026-12'],
  ['month', '2026-13', undefined],
] as const)('the %s %s', (kind, key, normalized) => {
  // `&&` lets undefined through for keys that name no period.
  const period = parsePeriodKey(kind, key)
  expect(period && periodKeyOf(period)).toBe(normalized)
})

test('a week belongs to the season of its Monday', () => {
  // Friday, January 1 still counts to the Monday before, December 28.
  expect([dayOfDate(2026, 12, 28), dayOfDate(2027, 1, 1), dayOfDate(2027, 1, 4)].map(seasonOf)).toEqual([
    { key: '2026-Q4', weekNo: 13, weeks: 13 },
    { key: '2026-Q4', weekNo: 13, weeks: 13 },
    { key: '2027-Q1', weekNo: 1, weeks: 13 },
  ])
})
