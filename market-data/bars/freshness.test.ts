/*
 * Pins two clock rules at fixed Beijing times: whether a series reaches the current session, and
 * how many minutes a cached one counts as fresh.
 */
import { expect, test } from 'vitest'
import { beijing, listedStock } from '#market-data/dataService.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { coversCurrentSession, resolveCacheTtlMs } from './freshness.ts'

// At 10:05 seven five-minute bars have closed, 09:30 to 10:00, and one may be missing. Lacking
// 09:45 passes and lacking 09:40 and 09:45 fails. Lacking only 10:00 fails too, since the newest
// closed bar is required.
test.each([
  ['03-03 10:05', '5m', '09:30 09:35 09:40 09:50 09:55 10:00', true],
  ['03-03 10:05', '5m', '09:30 09:35 09:50 09:55 10:00', false],
  ['03-03 10:05', '5m', '09:30 09:35 09:40 09:45 09:50 09:55', false],
  ['03-03 13:30', '60m', '09:30 10:30', true],
  ['03-03 13:30', '1h', '10:30 13:00', false],
  ['03-03 09:33', '30m', '', false],
  ['03-03 09:30', '30m', '', true],
  ['03-07 10:00', '1m', '', true],
])('at %s an A-share’s %s series with today’s bars "%s" is current: %s', (now, timeframe, times, covers) => {
  // Yesterday's bar leads the series, so an empty list of times still tests a series that has
  // bars.
  const bars = ['03-02 14:55', ...(times.match(/\S+/g) ?? []).map((time) => `03-03 ${time}`)].map((time) => ({
    time: beijing(`${time}:00`),
    open: 1,
    high: 1,
    low: 1,
    close: 1,
    volume: 1,
  }))
  expect(coversCurrentSession(listedStock('600519.SH'), timeframe, bars, beijing(`${now}:00`))).toBe(covers)
})

// The times are Beijing's: 23:30 on 03-03 is morning trading in New York, hence the short life of
// AAPL's daily series.
test.each([
  ['600519.SH', '1d', '03-03 10:00', 2],
  ['600519.SH', '1d', '03-03 16:00', 30],
  ['600519.SH', '1d', '03-03 20:00', 360],
  ['600519.SH', '1M', '03-08 10:00', 1440],
  ['600519.SH', '5m', '03-03 10:00', 0.75],
  ['600519.SH', '5m', '03-03 16:00', 60],
  ['AAPL', '1d', '03-03 23:30', 2],
  ['AAPL', '1d', '03-08 23:30', 360],
  ['AAPL', '2h', '03-03 23:30', 5],
  ['BTC/USDT', '4h', '03-08 23:30', 0.5],
])('%s %s at %s is fresh for %d min', (symbol, timeframe, now, minutes) => {
  expect(resolveCacheTtlMs(listedStock(symbol), timeframe, beijing(`${now}:00`))).toBe(minutes * MINUTE_MS)
})
