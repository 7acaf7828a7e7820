/*
 * Pins down the bar grid with sample instruments in 2026. Tables of wall-clock times fix where
 * bars end, close and are shown, while one test walks a whole year and checks that bars, sessions
 * and lookups agree with each other. `at` and `on` turn short dates into instants and days, and
 * `wall` turns an instant back into text, so both directions must use the same time zone. The last
 * tests feed in odd names and times that must still give a defined answer.
 */
import { expect, test } from 'vitest'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import { SESSION_PROFILE_TABLE } from '#packages/core/markets/sessions/profiles/sessionProfileTable.ts'
import { at, on, SAMPLES, wall, type SampleName } from '#packages/core/markets/sessions/sessions.testing.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { barCloseTime, hkCloseAuctionBarEnd } from './barCloseTime.ts'
import { barAt, barBefore, barsOfDay } from './barGrid.ts'
import {
  commodityFuturesBarEnd,
  commodityFuturesHourBarWindow,
  commodityFuturesSegmentContext,
} from './commodityBars.ts'
import { intradayTimeframeMinutes } from './intradayTimeframeMinutes.ts'
import { nextCustomHourEndpoint } from './nextCustomHourEndpoint.ts'
import { resolveBarDisplayTime } from './resolveBarDisplayTime.ts'

/**
 * Days are consecutive numbers, so adding the index walks the calendar; 365 is enough because 2026
 * is not a leap year.
 */
const YEAR = Array.from({ length: 365 }, (_, index) => on('01-01') + index)

/**
 * Schedules with UTC days have their bars cut from midnight UTC, so their times are read in UTC
 * even if the profile names another zone.
 */
function zoneOf(name: SampleName): string {
  const { dayKind, profile } = tradingScheduleOf(SAMPLES[name])
  return dayKind === 'utc' ? 'UTC' : profile.timezone
}

// Hong Kong at 240 minutes shows a bar that runs over lunch: 150 minutes until 12:00 and 90 from
// 13:00 end it at 14:30, and the rest ends at 16:00. Gold on 10-08 has no night session, yet the
// usual 330 minutes count as traded. They leave 30 over from whole hours, so the first bar ends at
// 09:30 and not at 10:00.
test.each<[SampleName, minutes: number, date: string, ends: string]>([
  ['stock', 60, '03-03', '10:30 11:30 14:00 15:00'],
  ['stock', 240, '03-03', '15:00'],
  ['hongKong', 60, '03-03', '10:30 11:30 12:00 14:00 15:00 16:00'],
  ['hongKong', 240, '03-03', '14:30 16:00'],
  ['hongKong', 60, '12-24', '10:30 11:30 12:10'],
  ['india', 120, '03-03', '11:15 13:15 15:15 15:30'],
  ['eggs', 30, '03-03', '09:30 10:00 10:45 11:15 13:45 14:15 14:45 15:00'],
  ['sugar', 60, '03-03', '22:00 23:00 10:00 11:15 14:15 15:00'],
  ['sugar', 120, '03-03', '23:00 11:15 15:00'],
  ['gold', 60, '03-09', '22:00 23:00 00:00 01:00 02:00 09:30 10:45 13:45 14:45 15:00'],
  ['gold', 60, '10-08', '09:30 10:45 13:45 14:45 15:00'],
  ['spotGold', 60, '10-08', '10:00 11:00 11:30 14:30 15:30'],
  ['indexFuture', 60, '03-03', '10:30 11:30 14:00 15:00'],
  ['euro', 240, '03-06', '04:00 08:00 12:00 16:00 20:00 22:00'],
  ['xau', 660, '03-10', '11:00 21:00 00:00'],
])('%s, %i minutes, on %s', (name, minutes, date, expected) => {
  // `slice(6)` cuts the date and its space from text such as `03-03 10:30`.
  const { ends } = barsOfDay(tradingScheduleOf(SAMPLES[name]), on(date), minutes)
  expect(Array.from(ends, (endMs) => wall(endMs, zoneOf(name)).slice(6)).join(' ')).toBe(expected)
})

test.each(Object.keys(SAMPLES) as SampleName[])('a year of %s: bars cover the open hours and nothing else', (name) => {
  const sample = SAMPLES[name]
  const schedule = tradingScheduleOf(sample)
  const isOpen = (timeMs: number) => getMarketSessionStatus(sample, timeMs).reason === 'open'
  // The walk starts at the first opening after 2025, so the bar before it comes from the old year
  // and tests the step over New Year.
  const openingMs = schedule.windowsOf(schedule.nextTradingDay(on('2025-12-31')))[0]!.startMs
  // Faults are collected rather than asserted one by one, so that a failure shows several bars at
  // once.
  const faults: string[] = []
  // 47 leaves a short last bar, such as 47, 47 and 26 minutes between 09:30 and 11:30. 30 and 60
  // take the commodity path across breaks, and 240 is too long for many windows.
  for (const minutes of [30, 47, 60, 240]) {
    let previous = barBefore(schedule, openingMs, minutes)
    for (const day of YEAR) {
      const { starts, ends } = barsOfDay(schedule, day, minutes)
      for (const [index, startMs] of starts.entries()) {
        const endMs = ends[index]!
        // A bar must start where the last one ended, or at the very opening that the session
        // status announces for that moment. A skipped session or an overlap breaks this.
        const follows =
          startMs === previous.endMs ||
          (startMs > previous.endMs && getMarketSessionStatus(sample, previous.endMs).nextOpenMs === startMs)
        // Ends are exclusive, so the last instant inside a bar is `endMs - 1`. Asking `barAt` for
        // the previous end must give this bar even when a break lies between, because such an
        // instant belongs to the later bar.
        const isSound =
          follows &&
          endMs > startMs &&
          isOpen(startMs) &&
          isOpen(endMs - 1) &&
          schedule.tradingDayOf(startMs) === day &&
          barCloseTime(sample, `custom_${minutes}m`, startMs) === endMs &&
          barAt(schedule, endMs - 1, minutes).startMs === startMs &&
          barAt(schedule, previous.endMs, minutes).startMs === startMs &&
          barBefore(schedule, startMs, minutes).startMs === previous.startMs
        if (!isSound) faults.push(`${minutes}: ${wall(startMs, zoneOf(name))}`)
        // This also runs after a fault, so each bar is compared with its direct neighbour.
        previous = { startMs, endMs }
      }
    }
  }
  // Five faults are enough to show a pattern without flooding the output.
  expect(faults.slice(0, 5)).toEqual([])
})

// An instant before the opening or in a break takes the next bar: 09:25 gives 09:31 and 11:30
// gives 13:05. Periods close on their last trading day, so the week of 09-28 ends on 09-30, before
// the October holiday. Three days from Thursday 03-05 skip the weekend and end on Monday 03-09.
test.each<[SampleName, timeframe: string, open: string, close: string]>([
  ['stock', '1m', '03-02 09:25', '03-02 09:31'],
  ['stock', '5m', '03-02 11:30', '03-02 13:05'],
  ['stock', 'custom_2H', '03-02 09:30', '03-02 11:30'],
  ['hongKong', '5m', '03-02 16:00', '03-02 16:10'],
  ['copper', '1h', '03-07 00:30', '03-07 01:00'],
  ['copper', '1d', '03-09 00:00', '03-09 15:00'],
  ['stock', '1w', '09-28 00:00', '09-30 15:00'],
  ['stock', '1M', '02-01 00:00', '02-27 15:00'],
  ['stock', 'custom_3M', '01-01 00:00', '03-31 15:00'],
  ['stock', 'custom_3D', '03-05 00:00', '03-09 15:00'],
  ['stock', '1y', '01-01 00:00', '12-31 15:00'],
  ['usExtended', '1d', '03-02 19:00', '03-03 20:00'],
  ['coin', '1w', '03-02 00:00', '03-09 00:00'],
])('the %s bar of %s that opens at %s closes at %s', (name, timeframe, open, close) => {
  expect(wall(barCloseTime(SAMPLES[name], timeframe, at(open, zoneOf(name))), zoneOf(name))).toBe(close)
})

test('only intraday bars know the closing auction, and months are not minutes', () => {
  expect(hkCloseAuctionBarEnd(SAMPLES.hongKong, '1m', at('03-02 16:00'))).toBe(at('03-02 16:10'))
  expect(hkCloseAuctionBarEnd(SAMPLES.hongKong, 'custom_3M', at('03-02 16:00'))).toBeNull()
  // `1M` and `1mo` are months and do not match the pattern. `0m` matches, but a length of zero
  // also becomes null.
  expect(['custom_4H', '60m', '1M', '0m', '1mo'].map((id) => intradayTimeframeMinutes(id))).toEqual([
    240,
    60,
    null,
    null,
    null,
  ])
})

// Copper's 30-minute bar from 10:00 trades 15 minutes before the break and 15 after it, so it ends
// at 10:45. Gold's bar at 02:10 on Saturday has 30 minutes left in the night and takes the other
// 30 on Monday. An instant inside the break gives none, as do the eve of a holiday, a length
// outside the grid and other exchanges.
test.each([
  ['CU2605.SHF', '5m', '03-02 10:14', '03-02 10:15'],
  ['CU2605.SHF', '30m', '03-02 10:14', '03-02 10:45'],
  ['AU2606.SHF', '60m', '03-07 02:10', '03-09 09:30'],
  ['CU2605.SHF', '30m', '03-02 10:20', 'none'],
  ['CU2605.SHF', '5m', '09-30 21:10', 'none'],
  ['CU2605.SHF', '5m', '03-09 00:30', 'none'],
  ['CU2605.SHF', '2h', '03-02 10:00', 'none'],
  ['AU(T+D).SGE', '1h', '03-02 10:00', 'none'],
  ['CFFEX.IF2612', '1h', '03-02 10:00', 'none'],
])('the commodity bar of %s, %s, at %s ends at %s', (symbol, timeframe, time, end) => {
  // The function answers 0 when there is no bar; null makes `wall` print `none` instead of a time
  // in 1970.
  expect(wall(commodityFuturesBarEnd(at(time), symbol, timeframe) || null)).toBe(end)
})

// The night opens at 21:00, minute 1260, and closes at 01:00, which is 1440 + 60 = 1500. So 00:30
// on Saturday is minute 1470 of Friday. At 10:20 the break still counts as inside the day session,
// but 08:00 lies between the sessions.
test('a commodity session counts its minutes from the date on which it opened', () => {
  const contextAt = (time: string) => commodityFuturesSegmentContext(at(time), 'CU2605.SHF')
  expect(contextAt('03-07 00:30')).toEqual({
    segs: [{ startMin: 1260, endMin: 1500 }],
    baseDateKey: '2026-03-06',
    segMin: 1470,
    sessionClose: 1500,
  })
  expect(contextAt('03-03 10:20')).toMatchObject({ baseDateKey: '2026-03-03', segMin: 620, sessionClose: 900 })
  expect(contextAt('03-03 08:00')).toBeNull()
  expect(commodityFuturesHourBarWindow(at('03-07 00:30'), 'CU2605.SHF')?.label).toBe(at('03-07 01:00'))
})

// 08:50 is more than 90 minutes before the first end point, 15:00 has no later one, and 10-01 is a
// holiday.
test('hour end points, on a full and on a half day', () => {
  const stock = SESSION_PROFILE_TABLE['cn-stock']
  const next = (time: string, profile = stock) => wall(nextCustomHourEndpoint(profile, at(time)))
  expect(['03-02 08:50', '03-02 11:00', '03-02 15:00', '10-01 10:00'].map((time) => next(time))).toEqual([
    'none',
    '03-02 11:30',
    'none',
    'none',
  ])
  // Only the label changes, which selects Hong Kong's calendar: its half day replaces the later
  // end points with 12:10.
  expect(next('12-24 11:30', { ...stock, label: 'hk-stock' })).toBe('12-24 12:10')
})

// The bar at 15:00 keeps its time because its computed close falls on the next trading day. Gold's
// bar at 02:00 on Saturday may move to Monday, since both instants belong to one trading day.
test.each([
  ['SH', '60m', '03-02 10:30', '03-02 11:30'],
  ['SH', '1d', '03-02 00:00', '03-02 00:00'],
  ['SH', 'custom_3M', '03-02 09:30', '03-02 09:30'],
  ['SH', '5m', '03-02 15:00', '03-02 15:00'],
  ['US', '5m', '03-02 23:00', '03-02 23:00'],
  [{ market: 'FUTURES', code: 'AU9999.SHF' }, '1h', '03-07 02:00', '03-09 09:30'],
])('a bar of %o, %s, from %s is shown as %s', (reference, timeframe, open, shown) => {
  expect(wall(resolveBarDisplayTime(at(open), reference, timeframe))).toBe(shown)
})

// The first two names exist on ordinary objects, so a careless table lookup would find something
// for them.
test.each([
  { name: 'an inherited name', value: 'constructor' },
  { name: 'the prototype', value: '__proto__' },
  { name: 'a flood of letters', value: 'A'.repeat(100_000) },
  { name: 'a flood of digits', value: `custom_${'9'.repeat(100_000)}D` },
  { name: 'a number', value: 600519 },
  { name: 'null', value: null },
])('$name in every field gets ordinary hours', ({ value }) => {
  // The cast lets the number and null past the type checker, as unchecked input would be.
  const text = value as string
  const instrument = { symbol: text, market: text, type: text, kind: text, category: text, sessionProfile: text }
  expect(getMarketSessionStatus(instrument, at('03-02 10:00')).reason).toBe('open')
  expect(barCloseTime(instrument, text, at('03-02 10:00'))).toBeGreaterThan(at('03-02 10:00'))
})

// 1e300 is finite but far beyond the range of a `Date`, so a finiteness check alone would not
// catch it.
test.each([NaN, Infinity, 1e300])('the time %d has no bar and no opening', (timeMs) => {
  for (const sample of [SAMPLES.copper, SAMPLES.us, SAMPLES.euro]) {
    // `toEqual` treats NaN as equal to NaN, which `===` would not.
    expect([barCloseTime(sample, '5m', timeMs), barCloseTime(sample, '1mo', timeMs)]).toEqual([NaN, NaN])
    expect(getMarketSessionStatus(sample, timeMs)).toMatchObject({ open: false, nextOpenMs: undefined })
  }
})
