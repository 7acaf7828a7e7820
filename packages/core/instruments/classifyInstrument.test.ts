/*
 * Checks how instruments are classified from partial records, together with their static file,
 * price step and reference price. The tables favour cases where two fields disagree or one is
 * missing, since the order in which the fields are asked decides those.
 */
import { expect, test } from 'vitest'
import {
  convertibleBondKind,
  hasCompleteServerHistory,
  hasNoCentralizedVolume,
  isGlobalMarketInstrument,
  isUsEquityInstrument,
} from './classifyInstrument.ts'
import { staticSnapshotIdOf, toCnStockInstrumentId } from './instrumentId.ts'
import { changeReferencePrice } from './prices/priceChange.ts'
import { resolvePriceScale } from './prices/resolvePriceScale.ts'

// An identifier may be the only field. Where it names an index, it outweighs the US market beside
// it, so SPX counts as global but not as an equity.
test.each([
  [{ code: '600519', market: 'SH', type: 'stock' }, 'complete'],
  [{ code: '000001', market: 'SH', type: 'index' }, ''],
  [{ code: 'RB9999.SHF', market: 'FUTURES', type: 'futures' }, 'complete'],
  [{ instrumentId: 'global.hk-stock.infoway.00700-hk' }, 'complete'],
  [{ instrumentId: 'global.us-etf.infoway.spy' }, 'global us'],
  [{ instrumentId: 'global.index.infoway.spx', market: 'US' }, 'global'],
  [{ code: 'AAPL', market: 'us' }, 'global us'],
  [{ code: 'SPX', market: 'US', type: 'index' }, 'global'],
  [{ code: 'btc-perp' }, 'global'],
])('%j is %j', (symbol, expected) => {
  // The order is fixed, so an instrument with two traits reads "global us".
  const traits = [
    hasCompleteServerHistory(symbol) && 'complete',
    isGlobalMarketInstrument(symbol) && 'global',
    isUsEquityInstrument(symbol) && 'us',
  ]
  expect(traits.filter(Boolean).join(' ')).toBe(expected)
})

test('the digits of a convertible bond count on the mainland only', () => {
  // The suffix decides for the first symbol, the market for the other two. The same digits under
  // KR are no bond.
  const symbols = [{ symbol: '113050.sh' }, { symbol: '123001', market: 'CN' }, { symbol: '113050', market: 'KR' }]
  expect(symbols.map(convertibleBondKind)).toEqual(['convertible-bond', 'convertible-bond', null])
})

// The suffix .sz wins over the market SH. Six digits with neither give no identifier, hence no
// file.
test.each([
  [toCnStockInstrumentId('000001.sz', 'SH'), { market: 'stock_a', snapshotId: 'cn.stock.szse.000001' }],
  [toCnStockInstrumentId('000001'), null],
  ['global.hk-stock.infoway.00700-hk', { market: 'stock_hk', snapshotId: 'cn.stock.hkex.00700' }],
  ['cn.index.sse.000300', { market: 'stock_idx', snapshotId: 'cn.index.sse.000300' }],
  ['global.us-stock.infoway.aapl', null],
])('the static file of %s is %j', (id, expected) => {
  expect(staticSnapshotIdOf(id)).toEqual(expected)
})

// The step is the first number divided by the second: 2/10 is 0.2 and 5/1000 is 0.005. The product
// XX stands for one without an entry of its own.
test.each([
  ['IF9999.CFX', 2, 10],
  ['AL9999.SHF', 5, 1],
  ['T9999.CFX', 5, 1000],
  ['XX9999.SHF', 1, 100],
])('%s moves in steps of %i/%i', (code, minmov, pricescale) => {
  expect(resolvePriceScale('FUTURES', code, 'futures')).toEqual({ minmov, pricescale })
})

test('only currencies and spot commodities lack a volume', () => {
  // BTC/USD has the shape of a currency pair and is dropped as a coin; the last three already fail
  // the shape.
  const codes = ['EUR/USD', 'xau/usd', 'BTC/USD', 'NEW/USDT', 'HG1/USD', 'AAPL']
  expect(codes.filter((symbolCode) => hasNoCentralizedVolume({ symbolCode }))).toEqual(['EUR/USD', 'xau/usd'])
})

// For futures the earlier settlement, 12, outranks the bar's own previous close, 10, but not its
// previous settlement, 13. NaN counts as missing, and 0 is the last resort.
test.each([
  [{ prevClose: 10 }, { close: 11, settle: 12 }, true, 12],
  [{ prevClose: 10 }, { close: 11, settle: 12 }, false, 10],
  [{ prevSettle: 13 }, { close: 11, settle: 12 }, true, 13],
  [{ prevClose: NaN }, { close: 11, settle: NaN }, true, 11],
  [{}, undefined, false, 0],
])('the change of %j after %j (futures: %s) counts from %d', (bar, previous, isFuturesLike, price) => {
  expect(changeReferencePrice(bar, previous, isFuturesLike)).toBe(price)
})
