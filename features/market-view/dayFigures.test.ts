/*
 * Table tests check two steps: choosing the source of a day's figures, and deciding whether the
 * newest daily bar belongs to the quoted day. They run on the real trading schedules, without
 * mocks.
 */
import { expect, test } from 'vitest'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { barOfQuotedDay, dayOf } from './dayFigures.ts'

/**
 * With a previous close of 10, this bar's amplitude is 100 × (12 − 9) / 10 = 30, the number
 * expected below.
 */
const dayBar = { open: 10, high: 12, low: 9, close: 11 } as Candle

// `is` lists only the fields a case is about, as `toMatchObject` ignores the rest. In the first
// case the quote's own range gives 100 × (3 − 1) / 2 = 100.
test.each([
  {
    name: 'the quote tells the day',
    quote: { open: 1, high: 3, low: 1, preClose: 2 },
    is: { open: 1, amplitudePercent: 100 },
  },
  {
    name: 'a quote without a range leaves it to the bar',
    quote: { price: 11, preClose: 10 },
    is: { open: 10, amplitudePercent: 30 },
  },
  {
    name: 'a previous close of 0 has no amplitude',
    quote: { preClose: 0 },
    is: { high: 12, amplitudePercent: undefined },
  },
  {
    name: 'a mainland future is compared with its settlement',
    quote: { symbol: 'RB9999.SHF', preClose: 10, previousSettlement: 11 },
    is: { basis: 11 },
  },
])('$name', ({ quote, is }) => {
  expect(dayOf(quote, dayBar)).toMatchObject(is)
})

test('without a bar of a day, a quote without a range tells nothing', () => {
  expect(dayOf({ price: 11 }, undefined)).toBeUndefined()
})

test.each([
  {
    name: 'the day of a share that trades',
    code: '600519',
    market: 'SH',
    barDay: '2026-03-06T00:00+08:00',
    isTold: true,
  },
  {
    name: 'no day of a suspended share',
    code: '600666',
    market: 'SH',
    barDay: '2025-05-30T00:00+08:00',
    isTold: false,
  },
  {
    name: "a future's Monday, on Friday night",
    code: 'RB9999.SHF',
    market: 'FUTURES',
    barDay: '2026-03-09T00:00+08:00',
    isTold: true,
  },
])('the newest bar tells $name', ({ code, market, barDay, isTold }) => {
  const stock = { code, market, name: '', type: market === 'SH' ? 'stock' : 'futures' } as StockInfo
  const bar = { ...dayBar, time: Date.parse(barDay) }
  // Both moments are on Friday, 6 March 2026. At 22:00 the futures night session already counts
  // towards Monday, so a bar dated 9 March is of the quoted day.
  const timestamp = Date.parse(`2026-03-06T${market === 'SH' ? '09:30' : '22:00'}+08:00`)
  expect(barOfQuotedDay(stock, { timestamp }, bar)).toBe(isTold ? bar : undefined)
})
