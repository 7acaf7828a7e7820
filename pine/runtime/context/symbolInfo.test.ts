/*
 * Checks what `describeScriptSymbol` derives from a brief description of an instrument, one row
 * per case.
 */
import { expect, test } from 'vitest'
import { describeScriptSymbol } from './symbolInfo.ts'

// The scale is the rounded inverse of the tick: 1 / 0.05 gives 20. A NaN tick leaves the market's
// usual one in place. The TW row expects yuan, which holds only while the edition's markets leave
// TW out.
test.each([
  [{}, { currency: 'CNY', mintick: 0.01, pricescale: 100, session: '0930-1130,1300-1500', timezone: 'Asia/Shanghai' }],
  [
    { market: 'HKEX', type: 'etf' },
    { currency: 'HKD', mintick: 0.001, pricescale: 1000, timezone: 'Asia/Hong_Kong' },
  ],
  [
    { market: 'US', type: 'etf', ticker: 'SPY' },
    { currency: 'USD', mintick: 0.01, tickerid: 'SPY' },
  ],
  [{ market: 'IN' }, { mintick: 0.05, pricescale: 20 }],
  [{ market: 'TW' }, { currency: 'CNY', timezone: 'Asia/Taipei' }],
  [
    { market: 'FX', type: 'crypto', ticker: 'btc/usdt.X' },
    { currency: 'USDT', basecurrency: 'BTC', mintick: 0.01, volumetype: 'base' },
  ],
  [
    { market: 'FX', type: 'forex', ticker: 'EUR/USD' },
    { basecurrency: 'EUR', pricescale: 100_000, volumetype: 'tick', timezone: 'UTC' },
  ],
  [
    { market: 'FX', type: 'futures', ticker: 'XAU' },
    { currency: 'USD', basecurrency: 'USD' },
  ],
  [
    { market: 'JP', mintick: 0.005 },
    { mintick: 0.005, pricescale: 200 },
  ],
  [
    { market: 'JP', mintick: NaN },
    { mintick: 1, pricescale: 1 },
  ],
])('the symbol %j', (info, expected) => {
  // Only the fields that a row names are compared.
  expect(describeScriptSymbol(info)).toMatchObject(expected)
})
