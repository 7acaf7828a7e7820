/*
 * Checks that a title names the exchange only for a code that begins with one.
 */
import { expect, test } from 'vitest'
import { instrumentTitle } from './instrumentTitle.ts'
import type { StockInfo } from './StockInfo.ts'

// The PERP at the end of BTCUSDTPERP becomes a word of its own.
test.each([
  ['LTC/USDT', 'LTC/USDT'],
  ['okx:LTCUSDT', 'LTC/USDT · OKX'],
  ['binance:BTCUSDTPERP', 'BTC/USDT PERP · Binance'],
  ['AAPL', 'AAPL'],
])('the coin %s is written %s, so that two exchanges stay apart', (code, title) => {
  const stock: StockInfo = { code, displaySymbol: code, name: 'Litecoin', market: 'FX', type: 'crypto' }
  expect(instrumentTitle(stock)).toEqual({ title, subtitle: 'Litecoin' })
})
