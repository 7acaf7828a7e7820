/*
 * Checks how the mainland edition writes the times of bars, where the second clock is Beijing's.
 * Inputs are moments in UTC and the expected texts are in the market's zone, so each case also
 * fixes which zone decides the day.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { describeBarTime } from './describeBarTime.ts'
import { axisBubbleSecondaryTime, secondaryTimeTooltip } from './secondaryClock.ts'
import {
  formatAxisDateLabel,
  formatBarTimeForTimeframe,
  formatDateTimeInZone,
  resolveDisplayTimeZone,
} from './zoneTexts.ts'

const NEW_YORK = 'America/New_York'

// The zone names in the expected texts are English. Returning the promise makes Vitest wait until
// the language is set.
beforeEach(() => speak('en'))

// 03:30Z is 11:30 in Hong Kong, and that one-hour bar reads 12:00, when the morning session ends.
// A US daily bar is stamped at midnight UTC, which is still the evening before in New York, so its
// day must be read in UTC. The Shanghai one is stamped at 16:00Z, its own midnight.
test.each([
  {
    name: 'a Hong Kong bar by its close',
    market: 'HK',
    timeframe: '1h',
    utc: '2026-03-02T03:30Z',
    primary: '03/02 12:00 Hong Kong time',
    secondary: null,
    title: 'Hong Kong time 2026-03-02 12:00',
  },
  {
    name: 'a US bar by its start, with Beijing time',
    market: 'US',
    timeframe: '5m',
    utc: '2026-03-02T16:00Z',
    primary: '03/02 11:00 New York time',
    secondary: 'Beijing time 03/03 00:00',
    title: 'New York time 2026-03-02 11:00 · Beijing time 2026-03-03 00:00',
  },
  {
    name: 'a US daily bar by its UTC day',
    market: 'US',
    timeframe: '1d',
    utc: '2026-03-02T00:00Z',
    primary: '03/02',
    secondary: null,
    title: '2026-03-02',
  },
  {
    name: 'a Shanghai daily bar by its own',
    market: 'SH',
    timeframe: '1D',
    utc: '2026-03-01T16:00Z',
    primary: '03/02',
    secondary: null,
    title: '2026-03-02',
  },
  {
    name: 'a US quarter by its UTC day',
    market: 'US',
    timeframe: '1q',
    utc: '2026-04-01T00:00Z',
    primary: '04/01',
    secondary: null,
    title: '2026-04-01',
  },
  { name: 'no time as dashes', market: 'US', timeframe: '5m', utc: '', primary: '--', secondary: null, title: '--' },
])('describes $name', ({ market, timeframe, utc, primary, secondary, title }) => {
  // `Date.parse('')` gives NaN, which leads to the dashes.
  expect(describeBarTime(Date.parse(utc), market, timeframe)).toMatchObject({ primary, secondary, title })
})

test('Beijing time joins the crosshair outside China', () => {
  const timeMs = Date.parse('2026-07-01T13:30Z')
  expect(axisBubbleSecondaryTime(timeMs, NEW_YORK)).toBe('21:30')
  expect(secondaryTimeTooltip(timeMs, NEW_YORK, '1d')).toBe('Beijing time 2026-07-01')
  // Midnight in Tokyo is 23:00 of 30 June in Beijing, yet the tooltip keeps the bar's own day.
  expect(secondaryTimeTooltip(Date.parse('2026-07-01T00:00+09:00'), 'Asia/Tokyo', '1d')).toBe('Beijing time 2026-07-01')
  expect(secondaryTimeTooltip(timeMs, 'Asia/Hong_Kong', '5m')).toBeNull()
})

test('dates follow the timeframe, and mainland futures keep their zone', () => {
  // This moment is midnight of 1 March in Shanghai and still 28 February in UTC, so the zone
  // changes both day and month.
  const timeMs = Date.parse('2026-02-28T16:00Z')
  expect(formatAxisDateLabel(timeMs, '1mo', 'Asia/Shanghai')).toBe('2026/03')
  expect(formatAxisDateLabel(timeMs, '1d')).toBe('2026/02/28')
  // The futures instrument overrides the UTC that is passed.
  expect(formatAxisDateLabel(timeMs, '1d', 'UTC', { market: 'FUTURES', code: 'RB9999.SHF' })).toBe('2026/03/01')
  expect(formatBarTimeForTimeframe(timeMs, 'Asia/Kolkata', '1q')).toBe('2026-02-28 21:30')
  expect(formatDateTimeInZone(NaN, NEW_YORK)).toBe('--')
  expect(['SHFE', 'US', 'JP', 'HK'].map((market) => resolveDisplayTimeZone(market))).toEqual([
    'Asia/Shanghai',
    'UTC',
    'Asia/Tokyo',
    undefined,
  ])
})
