/*
 * Tests the catalogue both through its HTTP routes and by calling the search directly. The route
 * tests cover paging, lookups, single rows and grouped search. The direct ones check the ranking
 * over a whole catalogue at a fixed time, where one request for each text would be needed
 * otherwise. Several tests collect the failing cases and compare them with an empty list, so that
 * a failure shows them all at once.
 */
import { expect, test } from 'vitest'
import { beijing, COIN, FUTURE, market, SHARE, startDataService } from '#local-services/data/dataService.testing.ts'
import { PICKER_FUTURES_PRODUCTS } from '#packages/core/markets/futures/futuresProducts.ts'
import type {
  CatalogInstrument,
  CatalogPage,
  CatalogRowFilter,
  GroupSearchReply,
  InstrumentReply,
  ResolveReply,
} from '#packages/core/wire/catalogue.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { searchCatalogue } from './searchCatalogue.ts'

const symbolsOf = ({ instruments }: CatalogPage) => instruments.map(({ displaySymbol }) => displaySymbol)

test('the pages hold every instrument once, and each symbol resolves to its own', async () => {
  const { unwrap, clock } = await startDataService()
  const rows: CatalogInstrument[] = []
  // The loop ends when a page brings no `nextCursor`. The first cursor is the text `0`, which is
  // truthy, so the loop does start.
  for (let cursor: string | undefined = '0'; cursor;) {
    // The limit is far above what a page may hold, which also shows that it is capped and not
    // refused.
    const page: CatalogPage = await unwrap(`${DATA_ROUTES.instruments}?cursor=${cursor}&limit=9999`)
    expect(page.hasMore).toBe(page.nextCursor !== undefined)
    rows.push(...page.instruments)
    cursor = page.nextCursor
  }
  // Comparing the ordered lists proves three things at once: no row is missing, none is repeated
  // and the order is that of the catalogue.
  expect(rows.map((row) => row.instrumentId)).toEqual(
    market.catalogueAt(clock.now()).instruments.map((one) => one.instrumentId),
  )
  const lookups = rows.map((row) => row.displaySymbol)
  const { results } = await unwrap<ResolveReply>(DATA_ROUTES.resolve, { body: { lookups } })
  // A lookup that is not resolved yields `false` here, which cannot equal its row.
  expect(results.map((result) => result.status === 'resolved' && result.instrument)).toEqual(rows)
})

// The second column holds an identifier if the lookup resolves and the status if it does not.
// Spaces and letter case are forgiven, as in the first row, but the beginning of a code, such as
// `60051`, is not enough.
test.each([
  [' 600519.sh ', SHARE],
  ['000001', 'cn.stock.szse.000001'],
  ['KQ.m@SHFE.rb', FUTURE],
  ['螺纹钢期货', FUTURE],
  ['KQ.i@SHFE.rb', 'cn.futures.shfe.rb8888'],
  ['RB2405.SHF', 'cn.futures.shfe.rb2405'],
  ['cn.stock.hkex.00700', 'global.hk-stock.infoway.00700-hk'],
  ['binance:BTCUSDT', COIN],
  ['Bitcoin', 'ambiguous'],
  ['RB3505.SHF', 'not_found'],
  ['60051', 'not_found'],
  ['', 'not_found'],
])('the lookup "%s" gives %s', async (lookup, expected) => {
  const { unwrap } = await startDataService()
  const [result] = (await unwrap<ResolveReply>(DATA_ROUTES.resolve, { body: { lookups: [lookup] } })).results
  // The lookup must come back exactly as it was sent, with its outer spaces, so that a client can
  // match results to its requests.
  expect([result!.lookup, result!.status === 'resolved' ? result!.instrumentId : result!.status]).toEqual([
    lookup,
    expected,
  ])
})

// Only the listed fields are compared, and the rest of each row is left open.
test.each([
  [SHARE, { status: 'active', priceTick: 0.01, sessionProfile: 'cn-stock', dataPlan: { adjustmentSupported: true } }],
  ['cn.stock.sse.600666', { status: 'active' }],
  ['cn.stock.szse.000155', { status: 'inactive' }],
  ['cn.futures.shfe.rb2405', { status: 'inactive', dataPlan: { adjustmentSupported: false } }],
  ['global.crypto-spot.okx.btcusdt', { providerBindings: [{ source: 'okx' }] }],
])('the row of %s', async (id, instrument) => {
  const { unwrap } = await startDataService()
  expect(await unwrap<InstrumentReply>(`${DATA_ROUTES.instruments}/${id}`)).toMatchObject({ instrument })
})

test('a search puts the exact match first, and each group gets its own share', async () => {
  const { unwrap } = await startDataService()
  expect(symbolsOf(await unwrap(`${DATA_ROUTES.instruments}?query=aapl`))).toEqual(['AAPL', 'binance:AAPLUSDTPERP'])
  // The first group joins two filters, and its two members fit the limit of 2 exactly, so it has
  // no more. The empty filter of the second lets everything through and leaves some over. The
  // third matches no share and still gets its own empty entry.
  const groups = [
    { key: 'coins', filters: [{ assetClass: 'crypto-spot', exchange: 'okx' }, { assetClass: 'perpetual' }] },
    { key: 'all', filters: [{}] },
    { key: 'shares', filters: [{ assetClass: 'cn-stock' }] },
  ]
  const reply = await unwrap<GroupSearchReply>(DATA_ROUTES.search, { body: { query: '比特币', limit: 2, groups } })
  expect(reply.groups.map((group) => [group.key, symbolsOf(group), group.hasMore])).toEqual([
    ['coins', ['okx:BTCUSDT', 'binance:BTCUSDTPERP'], false],
    ['all', ['BTC/USDT', 'okx:BTCUSDT'], true],
    ['shares', [], false],
  ])
})

test('every instrument is found by its name and its code together', () => {
  const catalogue = market.catalogueAt(beijing('12-22 10:00'))
  const texts = catalogue.instruments.map(({ displaySymbol, names: { zh, en } }, i) => {
    // The three ways of writing name and code take turns by index, so each instrument is tried in
    // one of them. Index 4 gives the code followed by the English name.
    return [`${zh}（${displaySymbol}）`, `${displaySymbol} ${en}`, `${en} ${displaySymbol}`][i % 3]!
  })
  // Being among the results is not enough, as the instrument itself must come first.
  const missed = texts.filter((text, i) => searchCatalogue(catalogue, text)[0] !== catalogue.instruments[i])
  expect(missed).toEqual([])
})

// `first` is the symbol expected at the top, and undefined means that nothing is found. `never` is
// a symbol that may not appear anywhere in the results.
test.each([
  { typed: "l'c'j'y", first: '600519.SH' },
  { typed: "lan'chuan", first: '600519.SH' },
  { typed: 'oym', first: 'EUR/USD' },
  { typed: 'sh6005', first: '600519.SH' },
  { typed: '600519.s', first: '600519.SH' },
  { typed: 'nasdaq:aa', first: 'AAPL' },
  { typed: 'okx:btc', first: 'okx:BTCUSDT' },
  { typed: 'BTC/USDT PERP', first: 'binance:BTCUSDTPERP' },
  { typed: 'LTC/USDT · OKX', first: 'okx:LTCUSDT' },
  // The letters of an exchange alone are no code of its shares.
  { typed: 'ss', first: 'SS9999.SHF', never: '600519.SH' },
  { typed: 'sz', first: '399001.SZ', never: '000001.SZ' },
  { typed: '*ST', first: '600729.SH' },
  { typed: 'singapore dollar', first: 'USD/SGD' },
  { typed: 'rsi', first: 'RS8888.ZCE', never: 'USD/SGD' },
  { typed: '-', first: undefined },
])('"$typed" finds $first first', ({ typed, first, never }) => {
  const found = searchCatalogue(market.catalogueAt(beijing('12-22 10:00')), typed)
  const symbols = found.map(({ displaySymbol }) => displaySymbol)
  expect({ first: symbols[0], holdsOthers: symbols.includes(never ?? '') }).toEqual({ first, holdsOthers: false })
})

test('codes come before names, for each beginning of a futures code', () => {
  const catalogue = market.catalogueAt(beijing('12-22 10:00'))
  // Tries the first letter and the whole code of each product. Products share letters, so the set
  // below removes the repeats.
  const beginnings = PICKER_FUTURES_PRODUCTS.flatMap(({ productCode }) => [productCode[0]!, productCode])
  const wrong = [...new Set(beginnings)].filter((text) => {
    const found = searchCatalogue(catalogue, text)
    // A prefix such as `okx:` is removed first, because it is not part of the code.
    const byCode = found.filter(({ displaySymbol }) => displaySymbol.replace(/^[a-z]+:/, '').startsWith(text))
    // `byCode` keeps the order of `found`, so the two agree from the start only if no other match
    // comes in between. If A and B match by code and the results are A, N, B, then place 1 holds N
    // instead of B and the text is reported.
    return byCode.length === 0 || byCode.some((instrument, place) => found[place] !== instrument)
  })
  expect(wrong).toEqual([])
})

test.each([
  ['比特幣', 'BTC/USDT'],
  ['黃金', 'XAU/USD'],
  ['璟洲銀行', '000001.SZ'],
])('%s, typed in traditional characters, finds %s by that name', async (query, symbol) => {
  const { unwrap } = await startDataService()
  const { instruments } = await unwrap<CatalogPage>(`${DATA_ROUTES.instruments}?query=${encodeURIComponent(query)}`)
  const found = instruments.find(({ displaySymbol }) => displaySymbol === symbol)
  // If the symbol is not among the results, the name is undefined and the assertion fails as well.
  expect(found?.localizedNames?.['zh-TW']).toContain(query)
})

test('no filter of the picker finds nothing', async () => {
  const { unwrap } = await startDataService()
  // Makes one filter for each asset class in the text, all with the same market group.
  const inGroup = (marketGroup: string, classes: string) =>
    classes.split(' ').map((assetClass) => ({ assetClass, marketGroup }))
  const filters: CatalogRowFilter[] = [
    ...['hk-stock', 'hk-etf', 'hk-index', 'us-stock', 'kr-stock', 'jp-stock', 'in-stock', 'tw-stock'].map((kind) => ({
      assetClass: kind,
      productKind: kind,
      marketGroup: kind.slice(0, 2),
    })),
    ...['futures-continuous', 'futures'].map((productKind) => ({ assetClass: 'cn-futures', productKind })),
    { assetClass: 'fx', productKind: 'forex-spot', marketGroup: 'forex' },
    ...inGroup('intl-futures', 'global-futures us-index'),
    ...inGroup('world', 'world-index'),
    ...inGroup('precious-metals', 'global-futures commodity perpetual'),
    ...inGroup('energy', 'global-futures commodity'),
    ...inGroup('crypto', 'crypto-spot perpetual'),
    ...['SSE', 'SZSE', 'BSE', 'HKEX', 'SHFE'].map((exchange) => ({ exchange })),
  ]
  // Each filter gets a group of its own, so that one with results cannot hide one without. The
  // filter's JSON is the key, which lets a failure name the filter.
  const groups = filters.map((filter) => ({ key: JSON.stringify(filter), filters: [filter] }))
  const reply = await unwrap<GroupSearchReply>(DATA_ROUTES.search, { body: { limit: 1, groups } })
  expect(reply.groups.filter(({ instruments }) => instruments.length === 0)).toEqual([])
})
