/*
 * Tables of spellings for the functions that read a market, an asset type or a futures product out
 * of vendor symbols. Several rows differ in a suffix or a single digit, because that is where one
 * pattern gives way to another. Names such as `constructor` and `__proto__` make sure that a
 * lookup doesn't find what every plain object inherits.
 */
import { expect, test } from 'vitest'
import { FUTURES_PRODUCTS } from '#packages/core/markets/futures/futuresProducts.ts'
import { isContinuousFuturesSymbol, isDatedFuturesContract, resolveFuturesProductCode } from './futuresSymbols.ts'
import { isCnExchangeInstrument, isCnIndexInstrument } from './mainlandInstruments.ts'
import { normalizeAssetType, refineFxAssetType } from './normalizeAssetType.ts'
import { normalizeMarketCode } from './normalizeMarketCode.ts'

// A market that names a country wins over the digits of the symbol, as in the row with XBOM, while
// CN is narrowed to the exchange that the symbol names. Numbers are not read as codes, so the last
// row gives null.
test.each([
  ['nysearca', '', 'US'],
  ['SGE', '', 'FUTURES'],
  ['CZC', '', 'FUTURES'],
  [' commodities ', '', 'FX'],
  ['XBOM', '600519', 'IN'],
  ['CN', '600519.SH', 'SH'],
  ['', 'szse.000001', 'SZ'],
  ['', 'KQ.m@SHFE.rb', 'FUTURES'],
  ['', 'TA505.CZC', 'FUTURES'],
  ['', '510300', 'SH'],
  ['', '302132', 'SZ'],
  ['', '920002', 'BJ'],
  ['', '900901', null],
  ['', '399006', null],
  ['', 'AAPL.XYZ', null],
  ['', 'US', null],
  ['constructor', 'a.__proto__', null],
  [7, 600519, null],
])('market %j with symbol %j is %s', (market, symbol, expected) => {
  expect(normalizeMarketCode(market, symbol)).toBe(expected)
})

test.each([
  ['btc/usdt', '', 'crypto'],
  ['BONK/USDT', 'forex', 'crypto'],
  ['XAU/USD', '', 'futures'],
  ['EUR/USD', 'constructor', 'forex'],
  ['SPX/USD', 'benchmark', 'index'],
  ['CVX', '', 'stock'],
])('%s typed %j in the FX market is %s', (symbol, type, expected) => {
  expect(refineFxAssetType(symbol, normalizeAssetType(type))).toBe(expected)
})

// AU9999 depends on its suffix: with SHFE or FUT it is continuous gold, with SGE the spot product
// of that name. TA9999.CZC matches only after its suffix has been rewritten to the one in the
// pattern.
test.each([
  ['rb2410.SHF', 'RB', 'dated'],
  ['CFFEX.IF2506', 'IF', 'dated'],
  ['si2501.gfe', 'SI', 'dated'],
  ['CU8888.SHF', 'CU', 'dated'],
  ['KQ.m@SHFE.cu', 'CU', 'continuous'],
  ['TA9999.CZC', 'TA', 'continuous'],
  ['AU9999.SHFE', 'AU', 'continuous'],
  ['AU9999.FUT', 'AU', 'continuous'],
  ['AU9999.SGE', 'AU9999', ''],
  ['Au99.95', 'AU9995', ''],
  ['KQ.i@DCE.m', 'M', ''],
  ['RBL', 'RB', ''],
  ['XX2410.SHF', null, 'dated'],
  ['__proto__', null, ''],
])('%s is a contract of %s', (symbol, product, kind) => {
  // A symbol that passed both checks would read "continuous,dated" and fail, so this also proves
  // that the two kinds exclude each other.
  const found = [isContinuousFuturesSymbol(symbol) && 'continuous', isDatedFuturesContract(symbol) && 'dated']
  expect([resolveFuturesProductCode(symbol), found.filter(Boolean).join()]).toEqual([product, kind])
})

test('the continuous codes of every product lead back to it', () => {
  for (const { productCode, mainSymbol, indexSymbol } of FUTURES_PRODUCTS) {
    // A product without an index contract has its main symbol checked twice.
    expect([mainSymbol, indexSymbol ?? mainSymbol].map(resolveFuturesProductCode)).toEqual([productCode, productCode])
  }
})

// 000001 is an index in Shanghai and a stock in Shenzhen, so the exchange decides. H30269 matches
// no index pattern and passes through its CSI suffix.
test.each([
  ['SH', '000001', true],
  ['CN', 'SSE.000001', true],
  ['CN', '000001.SZ', false],
  ['SZ', '399006', true],
  ['CN', 'H30269.CSI', true],
])('%s %s is an index: %s', (market, symbol, expected) => {
  expect(isCnIndexInstrument(market, symbol)).toBe(expected)
})

test.each([
  [{ symbol: '600519' }, true],
  [{ symbol: '302132.SZ' }, true],
  [{ symbol: '920002', market: 'BJ' }, true],
  [{ symbol: '159915', market: 'CN' }, true],
  [{ symbol: 'RB2410.SHF' }, true],
  [{ symbol: '600519', market: 'SZ' }, false],
  [{ symbol: '600519.SH', assetType: 'warrant' }, false],
  [{ symbol: '113050.SH' }, false],
  [{ symbol: 'KQ.i@SHFE.rb' }, false],
  [{ symbol: '000660', market: 'KR' }, false],
])('%j trades on a mainland exchange: %s', (instrument, expected) => {
  expect(isCnExchangeInstrument(instrument)).toBe(expected)
})
