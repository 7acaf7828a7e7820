/*
 * Checks the countdown text for a range of markets, timeframes and moments. Each row passes its
 * own time, so no clock is involved, and the computed countdown goes straight into the formatter.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { at, SAMPLES, type SampleName } from '#packages/core/markets/sessions/sessions.testing.ts'
import { computeBarCountdown, formatBarCountdownText } from './BarCountdown.ts'

const NEW_YORK = 'America/New_York'

beforeEach(() => speak('en'))

// Seconds are rounded down, so the last millisecond of an hour reads 00:00. Long waits count
// calendar days: from 2 October 10:00 to the open at 09:30 on the 8th is under six full days, yet
// reads 6d. Friday 22:00 to Monday 15:00 is 2d 17:00:00, because the night session belongs to
// Monday's bar.
test.each<[string, SampleName, string, number, string]>([
  ['a coin', 'coin', '1h', at('03-02 10:59', 'UTC') + 30_000, '00:30'],
  ['its last instant', 'coin', '1h', at('03-02 11:00', 'UTC') - 1, '00:00'],
  ['its day', 'coin', '1D', at('03-02 20:55', 'UTC'), '3:05:00'],
  ['its week is not counted', 'coin', '1w', at('03-02 10:00'), ''],
  ['an hour from the open', 'stock', '1h', at('03-02 09:45'), '45:00'],
  ['the lunch break', 'stock', '5m', at('03-02 11:30'), 'Opens in 1:30:00'],
  ['a day runs through lunch', 'stock', '1d', at('03-02 11:00'), '4:00:00'],
  ['a week', 'stock', '1w', at('03-04 11:00'), '2d 04:00:00'],
  ['a week that a holiday cuts short', 'stock', '1w', at('04-30 14:00'), '1:00:00'],
  ['a holiday', 'stock', '1d', at('10-02 10:00'), 'Opens in 6d'],
  ['a night session', 'gold', '15m', at('03-03 00:05'), '10:00'],
  ["Friday's night belongs to Monday", 'copper', '1d', at('03-06 22:00'), '2d 17:00:00'],
  ['before the night', 'copper', '1m', at('03-02 20:00'), 'Opens in 1:00:00'],
  ['a half day', 'us', '1d', at('11-27 12:00', NEW_YORK), '1:00:00'],
  ['the night the clocks go forward', 'us', '1m', at('03-08 12:00', NEW_YORK), 'Opens in 21:30:00'],
  ['the morning after', 'us', '1h', at('03-09 09:40', NEW_YORK), '50:00'],
  ['the closing auction', 'hongKong', '1m', at('03-02 16:05'), 'Opens in 17:25:00'],
  ['a currency on Sunday', 'euro', '1h', at('03-01 16:00', NEW_YORK), 'Opens in 1:00:00'],
  ['a year is not counted', 'stock', '1y', at('03-02 10:00'), ''],
])('%s', (_, sample, timeframe, nowMs, text) => {
  expect(formatBarCountdownText(computeBarCountdown({ ...SAMPLES[sample], timeframe }, nowMs))).toBe(text)
})
