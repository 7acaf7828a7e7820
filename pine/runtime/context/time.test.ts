/*
 * Checks the conversions between instants and wall-clock time: reading offsets, choosing a
 * script's zone, finding the start of a period, and formatting. Expected instants are written as
 * UTC text, so the results don't depend on the machine's zone.
 */
import { expect, test } from 'vitest'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { formatPineTime } from './formatPineTime.ts'
import { barPeriodStart, resolveScriptUtcOffset, zonedLocalToUtc, zoneOffsetMinutes } from './zonedTime.ts'

/**
 * Without the Z, `Date.parse` would read a date with a time in the machine's zone.
 */
const utc = (text: string) => Date.parse(`${text}Z`)

// Without a colon, the last two of three or four digits are minutes: +530 is 5 × 60 + 30 = 330,
// but +10 is ten hours.
test.each([
  ['UTC+8', 480],
  ['+05:30', 330],
  ['GMT-0330', -210],
  ['+530', 330],
  ['+10', 600],
  [' utc + 8 ', 480],
  ['z', 0],
  ['Asia/Tokyo', 540],
  ['America/New_York', -300],
  ['+15:00', undefined],
  ['+08:60', undefined],
  ['Nowhere/Else', undefined],
  ['', undefined],
])('the offset of "%s" in January', (zone, minutes) => {
  expect(zoneOffsetMinutes(zone, utc('2024-01-03T10:00'))).toBe(minutes)
})

test.each([
  { name: 'hours are in the zone of the market', timeframe: '1h', zone: undefined, minutes: -300 },
  { name: 'US days are dated in UTC', timeframe: '1d', zone: undefined, minutes: 0 },
  { name: 'a named zone wins', timeframe: '1d', zone: 'Asia/Tokyo', minutes: 540 },
  { name: 'an unknown zone falls back', timeframe: '1h', zone: 'Mars', minutes: -300 },
])('$name', ({ timeframe, zone, minutes }) => {
  const run = new PineRun(barsOf([1]), { timeframe, symbolInfo: { market: 'US' } }, 5, () => 0)
  expect(resolveScriptUtcOffset(run, utc('2024-01-03T10:00'), zone)).toBe(minutes)
})

// 10:00 UTC is 18:00 in Shanghai. The day there began at 16:00 UTC the day before, and the
// four-hour period at 16:00 local time, which is 08:00 UTC.
test.each([
  ['D', '2024-01-02T16:00'],
  ['1w', '2023-12-31T16:00'],
  ['m', '2023-12-31T16:00'],
  ['240', '2024-01-03T08:00'],
  ['3M', '2023-12-31T16:00'],
])('the period %s around a Wednesday evening in Shanghai', (timeframe, start) => {
  expect(barPeriodStart(utc('2024-01-03T10:00'), parsePineTimeframe(timeframe)!, 480)).toBe(utc(start))
})

test('a wall time that a clock change skips takes the later offset', () => {
  // The clock changes at 07:00 UTC. The first lookup, at 02:30, gives -300 and the guess 07:30;
  // the second gives -240 and so 06:30.
  const offsetAt = (time: number) => zoneOffsetMinutes('America/New_York', time)!
  expect(zonedLocalToUtc(utc('2024-03-10T02:30'), offsetAt)).toBe(utc('2024-03-10T06:30'))
})

// In the row with -330 the local date is still 31 December 2020, day 366 of a leap year.
test.each([
  ["yyyy-MM-dd'T'HH:mm:ssZ", 480, '2021-01-01T08:30:05+0800'],
  ['EEEE, MMMM d; EEE MMM yy', 0, 'Friday, January 1; Fri Jan 21'],
  ["'o''clock' h a ''", 0, "o'clock 12 AM '"],
  ['k K u w DDD', 0, '24 0 5 53 001'],
  ['S SSS SSSS', 0, '7 007 0070'],
  ['X XX XXX z D', -330, '-05 -0530 -05:30 GMT-05:30 366'],
  ['X', 0, 'Z'],
])('the pattern %s', (pattern, offset, text) => {
  expect(formatPineTime(utc('2021-01-01T00:30:05.007'), pattern, offset)).toBe(text)
})

test('a time that is no date has no text', () => {
  expect(formatPineTime(1e300, 'yyyy', 0)).toBe('')
})
