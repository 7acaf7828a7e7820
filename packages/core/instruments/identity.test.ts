/*
 * Checks that the many spellings of one instrument lead to one identity, and that distinct
 * instruments stay apart. Spellings go through normalisation into a record and from there into a
 * key; the other tests cover the key set, the watchlist fallback, the ticker spelling and the
 * address. Much of the input is contradictory or malformed on purpose, because records come from
 * older field names and from addresses as well.
 */
import { expect, test } from 'vitest'
import { MARKET_CODES } from '#packages/core/markets/marketCode.ts'
import { canonicalSymbolKey, symbolCodeKey, symbolKeySetHas } from './canonicalSymbolKey.ts'
import { normalizeStockInfo, stockFromWatchlistItem } from './normalizeStockInfo.ts'
import { normalizeGlobalTicker } from './spelling/normalizeCodeForMarket.ts'
import { readSymbolFromUrl, writeSymbolToUrl } from './symbolInUrl.ts'
import { toQualifiedCode } from './toQualifiedCode.ts'

/** By identity key, the spellings of one instrument: a code, and after a blank the market where one is given. */
const SPELLINGS = {
  '600519.SH|stock': ['600519', '600519.sh', 'SSE.600519', '600519.XSHG SSE', '600519 somewhere'],
  '510300.SH|etf': ['510300', '510300.SH'],
  '920002.BJ|stock': ['920002', 'BSE.920002'],
  '00700.HK|stock': ['00700 HKEX', '00700.HKG'],
  'HSI.HK|index': ['hsi', 'HSI HK', 'HSI.HI'],
  'HSI|stock': ['HSI US'],
  'RB9999.SHF|futures': ['KQ.m@SHFE.rb', 'kq.m@shfe.rb', 'rb FUTURES', 'RBL.SHFE', 'rb9999 FUT'],
  'RB2405.SHF|futures': ['SHFE.rb2405', 'shfe.rb2405', 'rb2405.shfe', 'RB2405.SHF.SH FUTURES'],
  'M8888.DCE|futures': ['KQ.i@DCE.m'],
  'TA505.ZCE|futures': ['CZCE.TA505', 'TA505.CZC'],
  'RB.DCE|futures': ['RB.DCE'],
  'AU9999.SHF|futures': ['AU9999.SHFE', 'au9999 SHFE'],
  'AU9999.SGE|futures': ['Au99.99', 'AU9999 SGE', 'AU9999.SGE', 'AU99.99.SGE'],
  'AU(T+D).SGE|futures': ['Au(T+D)', 'AU_TD FUTURES'],
  'AAPL|stock': ['aapl.oq', 'AAPL.US', 'aapl NasdaqGS'],
  'BRK.B|stock': ['brk.b US'],
  '7203.JP|stock': ['7203 TSE', '7203.jp'],
  'BTC/USDT|crypto': ['btc/usdt FX'],
  'EUR/USD|forex': ['eur/usd.FXCM'],
  'binance:BTCUSDT|stock': ['BINANCE:btcusdt FX'],
}

test.each(Object.entries(SPELLINGS))('every spelling of %s gets that key', (key, spellings) => {
  // Without a blank the market is undefined, and the code alone must reveal it.
  for (const [code, market] of spellings.map((spelling) => spelling.split(' '))) {
    // The style changes how the code is written in the record, so the key must not depend on it.
    for (const codeStyle of ['compact', 'preserve'] as const) {
      const stock = normalizeStockInfo({ code, market }, { codeStyle })
      // The code is compared along with the key so that a failure shows which spelling broke.
      expect([code, canonicalSymbolKey(stock)]).toEqual([code, key])
      // Normalising a finished record again must not change its identity.
      expect(canonicalSymbolKey(normalizeStockInfo(stock))).toBe(key)
    }
  }
})

test('a record and its qualified code as a text have one code key, whatever market the record claims', () => {
  // The market after the blank is dropped here, because the next step pairs each code with every
  // market, contradictory pairs included.
  const codes = Object.values(SPELLINGS).flatMap((spellings) => spellings.map((spelling) => spelling.split(' ')[0]))
  const records = MARKET_CODES.flatMap((market) =>
    [...codes, '000300.CSI', '399300.SZ'].map((code) => ({ code, market })),
  )
  // Quotes are stored under the key of a text and looked up by that of a record, so a single
  // difference would lose a quote. Filtering lists all the failing pairs at once.
  expect(records.filter((record) => symbolCodeKey(record) !== symbolCodeKey(toQualifiedCode(record)))).toEqual([])
})

// The compact style drops the suffix when the record already names the market, and keeps it when
// the market had to be read from the code. The preserve style adds it, and files 000300 under SH
// while 931237 stays with CSI. A stated index type survives on an ETF code, but a stock type on a
// futures code does not.
test.each([
  [{ code: '600519.SH', market: 'SH' }, 'compact', { code: '600519' }],
  [{ code: '600519', market: 'SH' }, 'preserve', { code: '600519.SH' }],
  [{ code: 'SSE.600519' }, 'compact', { code: '600519.SH', displaySymbol: '600519.SH', tqsdkSymbol: 'SSE.600519' }],
  [{ code: '000300', market: 'CSI' }, 'compact', { code: '000300', market: 'CSI' }],
  [{ code: '000300', market: 'CSI' }, 'preserve', { code: '000300.SH', market: 'SH' }],
  [{ code: '931237', market: 'CSI' }, 'preserve', { code: '931237.CSI', market: 'CSI' }],
  [{ code: '510300', type: 'index' }, 'compact', { type: 'index' }],
  [{ code: 'RB9999.SHF', type: 'stock' }, 'compact', { type: 'futures' }],
] as const)('%j in the %s style has %j', (raw, codeStyle, fields) => {
  expect(normalizeStockInfo(raw, { codeStyle })).toMatchObject(fields)
})

test('older field names are read, and what is empty or invalid is left out', () => {
  // An alias equal to the name, an empty one and a number are dropped. So are a provider without a
  // source and a tick size of 0, whereas `false` is a real value and stays.
  const raw = {
    symbol: ' 00700 ',
    stockName: '腾讯',
    aliasNames: ['腾讯', '', 'Tencent', 7],
    stockMarket: 'hk',
    instrumentId: ' HK.stock.hkex.00700 ',
    providerBindings: [null, { exchange: 'HK' }, { source: 'Infoway', capabilities: [], quality: 'HIGH' }],
    adjustmentSupported: false,
    supportedIntervals: [''],
    currency: 'hkd',
    tickSize: 0,
    lotSize: 100,
    availabilityStatus: 'READY',
  }
  // The strict comparison also fails on a key that is present but undefined, so left-out fields
  // must be truly absent.
  expect(normalizeStockInfo(raw)).toStrictEqual({
    code: '00700',
    name: '腾讯',
    aliases: ['Tencent'],
    market: 'HK',
    type: 'stock',
    instrumentId: 'cn.stock.hkex.00700',
    adjustmentSupported: false,
    providerBindings: [{ source: 'infoway', quality: 'high' }],
    currency: 'HKD',
    lotSize: 100,
    availabilityStatus: 'ready',
  })
})

// A numeric code is refused rather than converted, and so is a suffix that contradicts the market.
// The last row names members that plain objects inherit, which a careless table lookup would find.
test.each([
  null,
  7,
  '600519',
  {},
  { code: 600519 },
  { code: '600519.SH', market: 'SZ' },
  { code: '1.KR', market: 'JP' },
  { code: '.US' },
  { code: 'constructor', market: '__proto__' },
])('%j names no instrument', (raw) => {
  expect(normalizeStockInfo(raw)).toBeNull()
})

test('codes from strangers neither throw nor hang', () => {
  // Long runs of one piece provoke backtracking in patterns, and the closing "!" spoils a match at
  // the very end, after the whole run has been read.
  const long = ['A', '1', '.', 'A.', 'A/', 'a:', ' '].map((piece) => `KQ.m@${piece.repeat(100_000)}!`)
  // Cutting five characters removes `KQ.m@`, so the bare runs are tried too. The cast lets a
  // number and null past the type checker.
  for (const code of [...long, ...long.map((text) => text.slice(5)), 'constructor', '__proto__', 7, null] as string[]) {
    // The code also serves as its own market, which brings in market values outside the known
    // list.
    for (const market of [...MARKET_CODES, code]) {
      const texts = [normalizeStockInfo({ code, market })?.code ?? '', canonicalSymbolKey({ code, market, type: code })]
      // Only the kind of result matters here: a text for whatever came in.
      expect([...texts, normalizeGlobalTicker(code)].map((text) => typeof text)).toEqual(['string', 'string', 'string'])
    }
  }
})

test('a watchlist row survives a wrong market and an unreadable code', () => {
  // `normalizeStockInfo` returns null for this contradiction. A saved row must not vanish, so here
  // the suffix wins over the market.
  const misfiled = stockFromWatchlistItem({ symbol: '600519.SH', stockMarket: 'SZ', availabilityStatus: 'unsupported' })
  expect(misfiled).toMatchObject({ code: '600519.SH', market: 'SH', availabilityStatus: 'unsupported' })
  // Nothing can be read from this code, so it serves as its own name, with SH and stock as
  // defaults.
  expect(stockFromWatchlistItem({ symbol: '??' })).toEqual({ code: '??', name: '??', market: 'SH', type: 'stock' })
})

// An identifier decides even beside the code X, and one outside the set is refused although the
// code and market would match. The row typed stock matches after normalising, which makes it an
// ETF. A bare text has no type, so 510300 gives 510300.SH and misses the key that ends in "|etf".
test.each([
  [{ code: 'X', instrumentId: ' CN.STOCK.SSE.600519 ' }, true],
  [{ code: '510300', market: 'SH', instrumentId: 'cn.etf.sse.510300' }, false],
  [{ code: '510300', market: 'SH', type: 'stock' }, true],
  ['aapl', true],
  ['510300', false],
  [null, false],
])('the key set holds %j: %s', (symbol, expected) => {
  const set = { ids: new Set(['cn.stock.sse.600519']), keys: new Set(['510300.SH|etf', 'AAPL']) }
  expect(symbolKeySetHas(set, symbol)).toBe(expected)
})

test.each([
  ['btcusdt', {}, 'BTC/USDT'],
  ['btcusdt', { isCrypto: false }, 'BTCUSDT'],
  ['NEWUSDC', {}, 'NEWUSDC'],
  ['NEWUSDC', { isCrypto: true }, 'NEW/USDC'],
  ['OKX:btc-usdt', {}, 'okx:BTC-USDT'],
  ['TSLA.O', {}, 'TSLA'],
  ['BRK.A', {}, 'BRK.A'],
])('the ticker %s with %j is %s', (text, options, expected) => {
  expect(normalizeGlobalTicker(text, options)).toBe(expected)
})

test('an address carries a symbol and keeps its other parts', () => {
  const stock = { code: 'AU(T+D).SGE', name: '黄金 & Co', market: 'FUTURES', type: 'futures' } as const
  const here = { pathname: '/app', search: '?tab=2&instrumentId=old', hash: '#top' }
  // Splitting at "?" and "#" leaves path, query and hash; the second is wanted.
  const [, query] = writeSymbolToUrl(here, stock).split(/[?#]/)
  // The name holds a blank, an ampersand and Chinese characters, which must survive the encoding.
  // The strict comparison also proves that the old identifier is gone.
  expect(readSymbolFromUrl({ search: `?${query}` })).toStrictEqual(stock)
  // Writing a bare code removes the name, market and type of the symbol before it, while the tab
  // and the hash remain.
  expect(writeSymbolToUrl({ ...here, search: `?${query}` }, 'AAPL')).toBe('/app?tab=2&symbol=AAPL#top')
  expect(readSymbolFromUrl(here)).toBeNull()
  // An identifier with a slash is ignored and a long name is cut to 100 characters, without losing
  // the symbol itself.
  expect(readSymbolFromUrl({ search: `?symbol=X&instrumentId=a/b&name=${'n'.repeat(200)}` })).toStrictEqual({
    code: 'X',
    name: 'n'.repeat(100),
  })
})
