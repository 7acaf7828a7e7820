/*
 * Checks prices from bars to label text: bars are generated around a price, their decimals are
 * found for the instrument, and the same price is then formatted. The cases cover different
 * markets and sizes of price. A separate test covers values that round to zero or are missing.
 */
import { expect, test } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { findPriceDecimals, formatPrice } from './priceFormat.ts'

test.each([
  { name: 'a share', market: 'SH', code: '600519.SH', price: 2, text: '2.00' },
  { name: 'a fund', market: 'SH', code: '510300.SH', price: 1.5, text: '1.500' },
  { name: 'a penny stock', market: 'US', code: 'ABCD', price: 0.5, text: '0.5000' },
  { name: 'a currency pair', market: 'FX', code: 'EUR/USD', price: 1.07, text: '1.07000' },
  { name: 'a dear coin', market: 'FX', code: 'BTC/USDT', price: 64000, text: '64000.00' },
  { name: 'a cheap coin', market: 'FX', code: 'SHIB/USDT', price: 0.00002, text: '0.00002000' },
  { name: 'a cheap coin that no table lists', market: 'FX', code: 'NEW/USDT', price: 0.00002, text: '0.00002000' },
  { name: 'a contract in whole yuan', market: 'FUTURES', code: 'RB9999.SHF', price: 3650, text: '3650' },
  { name: 'a contract in fine steps', market: 'FUTURES', code: 'T9999.CFX', price: 108, text: '108.000' },
  { name: 'a contract below zero', market: 'FX', code: 'WTI/USD', price: -37.6, text: '−37.60' },
])('$name reads $text, whether its bars are round or ragged', ({ market, code, price, text }) => {
  // The first recipe keeps the price flat, the second gives it a tick a billion times smaller than
  // itself. Both must give the same text, so stray digits in the bars cannot add decimals.
  // `Math.abs` keeps the tick positive for the contract below zero.
  for (const recipe of [{ volatility: 0 }, { tickSize: Math.abs(price) * 1e-9 }]) {
    const bars = toBarColumns(generateBars({ count: 30, price, ...recipe }))
    const priceDecimals = findPriceDecimals(bars, { currentMarket: market, currentSymbolCode: code })
    expect(formatPrice({ priceDecimals }, price)).toBe(text)
  }
})

test('zero has no sign, and no price is a dash', () => {
  expect([-0.001, NaN].map((price) => formatPrice({ priceDecimals: 2 }, price))).toEqual(['0.00', '--'])
})
