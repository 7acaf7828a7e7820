/*
 * Checks what a chart is told about an instrument: its market, type, price step and timeframes.
 * The first tables start from typed text, where the type has to be inferred from the code. The
 * later tests start from listed records, which can carry a tick and intervals of their own.
 */
import { expect, test } from 'vitest'
import { connectDataService, listedStock, listedStocks } from '#market-data/dataService.testing.ts'
import { buildChartSymbolInfo, buildSymbolInfo, parseSymbolText } from './chartSymbolInfo.ts'
import { isTimeframeSupported } from './isTimeframeSupported.ts'

function infoOf(text: string) {
  const parsed = parseSymbolText(text)
  return parsed && buildSymbolInfo(parsed.code, parsed.market)
}

// One price step is minmov / pricescale, so IF9999.CFX moves by 2 / 10 = 0.2.
test.each([
  ['000300.CSI', { code: '000300', market: 'SH', type: 'index', pricescale: 100 }],
  ['000001', { market: 'SZ', type: 'stock', session: '0930-1130,1300-1500', timezone: 'Asia/Shanghai' }],
  ['510300.sh', { type: 'etf', pricescale: 1000 }],
  ['113050.SH', { type: 'bond', supportedResolutions: [] }],
  ['IF9999.CFX', { type: 'futures', minmov: 2, pricescale: 10 }],
  ['00700.HK', { code: '00700', pricescale: 1000, hasIntraday: true }],
  ['usd/jpy', { market: 'FX', type: 'forex', pricescale: 1000 }],
  ['EURUSD', { market: 'FX', pricescale: 100_000 }],
  ['ETH/BTC', { type: 'crypto', pricescale: 1e8 }],
])('%s is charted as %j', (text, fields) => {
  expect(infoOf(text)).toMatchObject(fields)
})

// The pair pattern refuses a currency paired with itself, and a second dot leaves a part over that
// belongs to no code or market.
test.each(['', 'USDUSD', 'AAPL', 'A.B.C'])('"%s" shows no market', (text) => {
  expect(infoOf(text)).toBeNull()
})

test('the step of every listed instrument is its tick, and without the tick no coarser than its decimals', () => {
  connectDataService()
  for (const stock of listedStocks()) {
    const { minmov, pricescale } = buildChartSymbolInfo(stock)
    // toBe allows no rounding error, so the quotient must be the very number that the record
    // holds.
    expect(minmov / pricescale, stock.code).toBe(stock.tickSize)
  }
  const scaleWithoutTick = (symbol: string) =>
    buildChartSymbolInfo({ ...listedStock(symbol), tickSize: undefined }).pricescale
  expect(['SI1', 'NG1', 'HO1'].map(scaleWithoutTick)).toEqual([1000, 1000, 10_000])
})

test.each([
  [
    '600519.SH',
    ['1m', '60m', '4h', '1M', 'intraday', 'custom_90m', 'custom_3h'],
    ['6h', '1s', 'call_auction', 'custom_5H', 'custom_121m', 'custom_2D'],
  ],
  ['00700.HK', ['custom_5H', 'custom_90m'], ['custom_6H']],
  ['RB9999.SHF', ['12h', 'custom_45m', 'custom_3H'], ['custom_90m', 'custom_13H', 'intraday']],
  ['AAPL', ['1m', '1y'], ['custom_15m', 'custom_3H']],
  ['EUR/USD', ['8h', 'custom_3H'], ['custom_15m']],
  ['BTC/USDT', ['8h'], ['custom_3H']],
  ['okx:BTCUSDT', ['6h'], ['8h']],
])('%s offers %j and not %j', (symbol, offered, refused) => {
  const stock = listedStock(symbol)
  // The filter keeps the order of the joined list, so this one comparison fails both for a missing
  // offered timeframe and for a refused one that gets through.
  expect([...offered, ...refused].filter((timeframe) => isTimeframeSupported(stock, timeframe))).toEqual(offered)
})

test('an instrument’s own list of intervals narrows its timeframes, in any spelling', () => {
  const stock = { ...listedStock('600519.SH'), supportedIntervals: ['1M', '5m'] }
  const asked = ['1mo', '1m', 'custom_10m', 'custom_7m']
  // 1mo is the month that the record spells 1M, while 1m is a minute and is not listed. Ten
  // minutes are two whole 5m bars; seven are not a whole number of them.
  expect(asked.filter((timeframe) => isTimeframeSupported(stock, timeframe))).toEqual(['1mo', 'custom_10m'])
})
