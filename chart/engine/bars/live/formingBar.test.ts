/*
 * Checks which quotes belong to a bar, for intraday, daily and weekly bars in markets with
 * different hours. All times are written in Beijing time, also those of the other markets.
 */
import { expect, test } from 'vitest'
import { isQuoteInBar } from './formingBar.ts'

const INSTRUMENTS = {
  stock: { code: '600519.SH', market: 'SH' },
  rebar: { code: 'KQ.m@SHFE.rb', market: 'FUTURES' },
  us: { code: 'AAPL.US', market: 'US' },
  coin: { code: 'BTC/USDT', market: 'FX', type: 'crypto' },
}

/** Beijing time in March 2025; the 7th is a Friday. */
const at = (dayAndTime: string) => Date.parse(`2025-03-${dayAndTime.replace(' ', 'T')}+08:00`)

// A quote three seconds after the 15:00 close still counts for the last stock bar, but the coin
// trades on, so 08:00:00 opens its next bar. Friday's night session belongs to Monday the 10th.
// The US quote at 04:59 on the 7th is 15:59 in New York on the 6th.
test.each([
  ['stock', '5m', '07 10:00', '07 10:04:59', true],
  ['stock', '5m', '07 10:00', '07 10:05:00', false],
  ['stock', '5m', '07 10:00', '07 09:59:59', false],
  ['stock', '5m', '07 14:55', '07 15:00:03', true],
  ['stock', '5m', '07 14:55', '07 15:20:00', false],
  ['stock', '5m', '07 14:50', '07 15:00:00', false],
  ['coin', '1m', '08 07:59', '08 08:00:00', false],
  ['stock', '1d', '07 00:00', '07 15:00:03', true],
  ['stock', '1d', '06 00:00', '07 09:30:00', false],
  ['rebar', '1d', '10 00:00', '07 21:30:00', true],
  ['rebar', '1d', '07 00:00', '07 21:30:00', false],
  ['us', '1d', '06 08:00', '07 04:59:00', true],
  ['stock', '1w', '03 00:00', '07 15:00:03', true],
  ['stock', '1w', '03 00:00', '10 09:30:00', false],
] as const)('%s, %s bar of %s, quote of %s: %s', (instrument, timeframe, barTime, quoteTime, belongs) => {
  const bar = { time: at(barTime), open: 1, high: 1, low: 1, close: 1, volume: 0 }
  expect(isQuoteInBar(bar, at(quoteTime), INSTRUMENTS[instrument], timeframe)).toBe(belongs)
})
