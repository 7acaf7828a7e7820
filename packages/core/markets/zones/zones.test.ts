/*
 * Checks the zone arithmetic against the platform's own formatter and against instants worked out
 * by hand. The cases gather around clock changes, where an offset read at the wrong moment would
 * show, and around names and times that must be turned down. The choice of a market's zone and the
 * start of a period are covered as well.
 */
import { expect, test } from 'vitest'
import { dayOfDateKey, MINUTE_MS } from './days.ts'
import { marketTimeZone, marketTimeZoneForMarket } from './marketTimeZone.ts'
import { periodStartDate } from './periodStartDate.ts'
import { shiftZonedDate, zonedDateParts, zonedDateTimeParts, zonedWallTimeToMs } from './zonedDate.ts'

const NEW_YORK = 'America/New_York'

test.each([NEW_YORK, 'Europe/London', 'Australia/Lord_Howe', 'Asia/Kolkata', 'Asia/Kathmandu', 'Asia/Shanghai'])(
  'the wall clock of %s agrees with the platform around every half hour of spring and autumn',
  (timeZone) => {
    // Swedish writes "2026-03-05 14:30", the same shape as the text built from the parts below.
    const platform = new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'short' })
    const wrong = []
    for (const from of ['2026-03-05', '2026-10-01']) {
      for (let step = 0; step < 35 * 48; step++) {
        const markMs = Date.parse(from) + step * 30 * MINUTE_MS
        // Both sides of each mark are tried, because a clock change takes effect at an exact
        // millisecond.
        for (const timeMs of [markMs - 1, markMs]) {
          const { yyyy, mm, dd, hh, mi } = zonedDateTimeParts(timeMs, timeZone)!
          if (`${yyyy}-${mm}-${dd} ${hh}:${mi}` !== platform.format(timeMs)) wrong.push(timeMs)
        }
      }
    }
    expect(wrong).toEqual([])
  },
)

// On 8 March 02:30 does not exist. Read with the earlier offset of −5 hours it is 07:30Z, which
// the clock shows as 03:30. On 1 November 01:30 comes twice, and the first one, at −4 hours, is
// 05:30Z.
test.each([
  { name: 'winter', month: 3, day: 6, minute: 570, utc: '2026-03-06T14:30Z' },
  { name: 'the morning after the change', month: 3, day: 8, minute: 180, utc: '2026-03-08T07:00Z' },
  { name: 'a skipped time', month: 3, day: 8, minute: 150, utc: '2026-03-08T07:30Z' },
  { name: 'minutes that run into the next day', month: 3, day: 7, minute: 1440 + 570, utc: '2026-03-08T13:30Z' },
  { name: 'a repeated time', month: 11, day: 1, minute: 90, utc: '2026-11-01T05:30Z' },
  { name: 'the hour after it', month: 11, day: 1, minute: 120, utc: '2026-11-01T07:00Z' },
])('New York wall time: $name', ({ month, day, minute, utc }) => {
  expect(zonedWallTimeToMs({ year: 2026, month, day }, minute, NEW_YORK)).toBe(Date.parse(utc))
})

test('dates shift by calendar days, across a clock change and a month', () => {
  // This is 00:10 on Monday in New York. Going back 24 hours instead of one calendar day would
  // give 23:10 on Saturday, since Sunday had only 23 hours.
  const monday = zonedDateParts(Date.parse('2026-03-09T04:10Z'), NEW_YORK)
  expect(shiftZonedDate(monday, NEW_YORK, -1)).toMatchObject({ day: 8, hour: 0, weekday: 'Sun' })
  expect(shiftZonedDate(monday, NEW_YORK, -9)).toMatchObject({ month: 2, day: 28, weekday: 'Sat' })
})

test('unknown zones and times give no parts, impossible dates no day', () => {
  for (const zone of ['Mars/Olympus', 'constructor', '']) expect(zonedDateTimeParts(0, zone)).toBeNull()
  for (const timeMs of [NaN, Infinity, 1e300]) expect(zonedDateTimeParts(timeMs, NEW_YORK)).toBeNull()
  expect(['2026-02-30', '2026-13-01', '260101', '19700102'].map((key) => dayOfDateKey(key))).toEqual([NaN, NaN, NaN, 1])
})

test.each([
  [{ market: 'XHKG?' }, 'Asia/Shanghai'],
  [{ market: 'nasdaq' }, NEW_YORK],
  [{ market: 'FX', code: 'XAU/USD', type: 'crypto' }, 'UTC'],
  [{ market: 'FX', code: 'xau/usd' }, NEW_YORK],
  [{ market: 'FX', code: 'HG1' }, NEW_YORK],
  [{ market: 'FX', code: 'AAPL', type: 'stock' }, NEW_YORK],
  [{ market: 'FX', code: 'EUR/USD', type: 'stock' }, 'UTC'],
  [undefined, 'Asia/Shanghai'],
])('%o is shown in %s', (instrument, zone) => {
  expect(marketTimeZone(instrument)).toBe(zone)
})

test('a market that every object has is no market', () => {
  // Looked up in a plain object, this key would find the object's prototype.
  expect(marketTimeZoneForMarket('__proto__')).toBe('Asia/Shanghai')
})

test('periods start on Monday and on the first', () => {
  // 1 November 2026 is a Sunday, so its week began in October.
  const starts = (['1w', '1mo', '1q', '1y'] as const).map((period) => periodStartDate('2026-11-01', period))
  expect(starts).toEqual(['2026-10-26', '2026-11-01', '2026-10-01', '2026-01-01'])
})
