/*
 * Checks the calendars from the built-in tables up to the schedules and trading-day functions that
 * read them. Replaced calendars and runtime lists of open days live in module state that the tests
 * share, so a test that changes them first calls `restoreCalendarsAfterTest`, which saves what is
 * registered at that moment and puts it back at the end. Dates without a year fall in 2026.
 */
import { expect, test } from 'vitest'
import { at, on, SAMPLES } from '#packages/core/markets/sessions/sessions.testing.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dayOfDate, dayOfDateKey, isWeekend } from '#packages/core/markets/zones/days.ts'
import { buildBuiltinCalendars } from './builtinCalendars.ts'
import { restoreCalendarsAfterTest } from './calendars.testing.ts'
import { getHolidayCalendar, registerBuiltinHolidayCalendars, registerHolidayCalendar } from './holidayCalendars.ts'
import { isCnTradingDay, isHkTradingDay, setCnRuntimeTradingDays, setHkRuntimeTradingDays } from './tradingDays.ts'

test('every built-in date is a real weekday', () => {
  const dates = buildBuiltinCalendars().flatMap(([, calendar]) => [...calendar.keys()])
  // Filtering for the bad dates, not asserting on each, makes a failure print the dates
  // themselves. An unreadable key gives NaN, which the weekend check alone would not reliably
  // catch.
  expect(dates.filter((date) => Number.isNaN(dayOfDateKey(date)) || isWeekend(dayOfDateKey(date)))).toEqual([])
})

test.each([
  ['stock', 2025, 243],
  ['stock', 2026, 242],
  ['hongKong', 2025, 246],
  ['hongKong', 2026, 247],
  ['hongKong', 2027, 248],
  ['us', 2025, 250],
  ['us', 2026, 251],
  ['us', 2027, 251],
] as const)('%s trades in %i on %i days, as the exchange counts them', (name, year, count) => {
  // Half days count as trading days. For the mainland, 2025 has 261 weekdays and 18 closed ones,
  // which leaves 243.
  const schedule = tradingScheduleOf(SAMPLES[name])
  // The day of the month runs on past January, so index 364 is 31 December. A leap year added to
  // the table would need 366.
  const days = Array.from({ length: 365 }, (_, index) => dayOfDate(year, 1, 1 + index))
  expect(days.filter((day) => schedule.isTradingDay(day))).toHaveLength(count)
})

test('trading days follow the date in Beijing', () => {
  expect(isCnTradingDay(at('09-30 23:59'))).toBe(true)
  expect(isCnTradingDay(new Date(at('10-01 00:00')))).toBe(false)
  expect(isHkTradingDay(at('10-02 10:00'))).toBe(true)
  expect(isCnTradingDay(at('09-20 10:00')), 'a Sunday on which offices work').toBe(false)
  expect(isCnTradingDay(at('2041-10-01 10:00')), 'beyond the tables').toBe(true)
})

test("the exchange's list decides inside its range, and an empty one nowhere", () => {
  restoreCalendarsAfterTest()
  // The unreadable "soon" is dropped, and the range runs from 09-28 to 10-01. Inside it 09-29 is
  // closed for not being listed, and 10-01 is open against the built-in holiday. 10-02 and 10-08
  // lie outside and follow the built-in calendar.
  setCnRuntimeTradingDays(['2026-10-01', '20260928', 'soon'])
  expect(['09-28', '09-29', '10-01', '10-02', '10-08'].map((date) => isCnTradingDay(at(`${date} 12:00`)))).toEqual([
    true,
    false,
    true,
    false,
    true,
  ])
  const march = { begin: '2026-03-01', end: '2026-03-31' }
  // The explicit range lets a single date speak for the whole month. Without it the list would
  // cover 03-02 alone, and 03-03 would stay open.
  setHkRuntimeTradingDays(['20260302'], march)
  expect(isHkTradingDay(at('03-03 12:00'))).toBe(false)
  setHkRuntimeTradingDays([], march)
  expect(isHkTradingDay(at('03-03 12:00'))).toBe(true)
})

test('a schedule in use follows a replaced calendar, which the built-in ones do not undo', () => {
  restoreCalendarsAfterTest()
  const schedule = tradingScheduleOf(SAMPLES.copper)
  expect(schedule.windowsOf(on('03-04'))).toHaveLength(4)
  registerHolidayCalendar('cn-futures-commodity', new Map([['2026-03-03', 'closed']]))
  // Does nothing here, because calendars are registered already. If it filled them again, 03-03
  // would be open once more.
  registerBuiltinHolidayCalendars()
  expect(schedule.nextTradingDay(on('03-02'))).toBe(on('03-04'))
  expect(schedule.windowsOf(on('03-04')), 'no night before it').toHaveLength(3)
})

test('the cn edition has no country calendars', () => {
  expect(getHolidayCalendar('jp-stock-rth')?.get('2026-02-11')).toBeUndefined()
})
