/*
 * Checks the decimals of picker prices by market, type, tick size and magnitude, and the
 * placeholder for a price that is zero or not a number.
 */
import { expect, test } from 'vitest'
import { formatPickerPrice } from './formatPickerPrice.ts'

const US = { code: 'AAPL', market: 'US', type: 'stock' }

// For example, 0.999999 rounds to 1.0000 at four decimals and then drops one zero.
test.each([
  [12.3, { code: '600519.SH', market: 'SH', type: 'stock' }, '12.30'],
  [0.456, { code: '900901.SH', market: 'SH', type: 'stock' }, '0.456'],
  [3.9, { code: '510300.SH', market: 'SH', type: 'etf' }, '3.900'],
  [187.5, US, '187.50'],
  [12.345, US, '12.345'],
  [0.999999, US, '1.000'],
  [0.0000123, US, '0.0000123'],
  [1.0835, { code: 'EUR/USD', market: 'FX', type: 'forex' }, '1.08350'],
  [151.234, { code: 'USD/JPY', market: 'FX', type: 'forex' }, '151.234'],
  [401, { code: 'RB9999.SHF', tickSize: 1 }, '401'],
  [0.00002, { code: 'SHIB/USDT', tickSize: 1e-8 }, '0.00002000'],
  [0, US, '--'],
  [NaN, US, '--'],
])('%d of %o reads %s', (price, instrument, text) => {
  expect(formatPickerPrice(price, instrument)).toBe(text)
})
