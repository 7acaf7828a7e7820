import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { connectDataService, listedStock, within } from '#market-data/dataService.testing.ts'
import { catalogNamesOf } from '#market-data/instruments/instrumentNames.ts'
import { globalSymbolGroup, marketGroupOf } from '#market-data/quotes/watchlist/watchlistMarketGroup.ts'
import { isGlobalMarketInstrument } from '#packages/core/instruments/classifyInstrument.ts'
import type { CatalogPage } from '#packages/core/wire/catalogue.ts'
import type { Success } from '#packages/core/wire/dataRoutes.ts'
import {
  fetchCategoryInstruments,
  fetchFuturesContracts,
  fetchStockListPage,
  searchCatalogScopes,
} from './catalogSearches.ts'
import { defaultPickerCategories } from './pickerCategories.ts'

test('every subcategory lists its own instruments, even a small one behind a large one', async () => {
  await speak('en')
  connectDataService()
  // Faults are gathered rather than asserted in the loop, so one run names all the subcategories
  // that are wrong.
  const faults: string[] = []
  const kinds: Record<string, string> = {}
  for (const { key: category, subcategories } of defaultPickerCategories()) {
    for (const { key: subcategory, label } of category === 'sector' ? [] : subcategories) {
      const { items } = await within(0, fetchCategoryInstruments({ category, subcategory, limit: 100 }))
      const isOwn = items.every((item) => item.pickerSubcategoryKey === subcategory)
      const isNamed = items.every((item) => item.pickerSubcategoryLabel === label)
      // The length has to be tested too, because every() is true of an empty list.
      if (items.length === 0 || !isOwn || !isNamed) faults.push(`${category}/${subcategory}`)
      const kindsHere = items.map((item) => `${item.productKindLabel} in ${marketGroupOf(item)}`)
      // A list that knows only the symbol of a pair groups it as the catalogue does.
      const pairs = items.filter(({ code }) => code.includes('/'))
      faults.push(
        ...pairs.filter((item) => globalSymbolGroup(item.code) !== marketGroupOf(item)).map(({ code }) => code),
      )
      // Duplicates are dropped and the rest sorted, so the text doesn't depend on the order in
      // which instruments arrive.
      kinds[`${category}/${label}`] = [...new Set(kindsHere)].sort().join(', ')
    }
  }
  // A soft expectation lets the comparison of kinds below run even when there are faults.
  expect.soft(faults).toEqual([])
  expect(kinds).toEqual({
    'a-stock/Beijing': 'Stock in A_STOCK',
    'a-stock/ChiNext': 'Stock in A_STOCK',
    'a-stock/Main Board': 'Stock in A_STOCK',
    'a-stock/STAR': 'Stock in A_STOCK',
    'etf/Bonds': 'ETF in ETF',
    'etf/Broad market': 'ETF in ETF',
    'etf/Commodities': 'ETF in ETF',
    'etf/Industry': 'ETF in ETF',
    'etf/Other': 'ETF in ETF',
    'etf/Overseas': 'ETF in ETF',
    'etf/Thematic': 'ETF in ETF',
    'futures/Continuous': 'Futures in FUTURES',
    'futures/Monthly': 'Futures in FUTURES',
    'global/Crypto': 'Perpetual in CRYPTO, Spot in CRYPTO',
    'global/Energy': 'Futures in ENERGY, Spot in ENERGY',
    'global/Forex': 'Forex in FX',
    'global/Korean stocks': 'Stock in KR',
    'global/Overseas futures': 'Futures in INTL_FUTURES, Index in INDEX',
    'global/Precious metals': 'Futures in PRECIOUS_METALS, Perpetual in PRECIOUS_METALS, Spot in PRECIOUS_METALS',
    'global/US stocks': 'Stock in US_STOCK',
    'hk-stock/ETF': 'ETF in HK',
    'hk-stock/Indices': 'Index in INDEX',
    'hk-stock/Main Board': 'Stock in HK',
    'index/Broad market': 'Index in INDEX',
    'index/Thematic': 'Index in INDEX',
  })
})

test('one keyword is searched in many scopes', async () => {
  connectDataService()
  const scopes = [
    { key: 'star', category: 'a-stock', subcategory: 'star' },
    { key: 'boards', category: 'sector' },
    { key: 'hk', category: 'hk-stock' },
  ]
  const found = await within(0, searchCatalogScopes({ scopes, keyword: '0', limit: 2 }))
  // Three scopes go in and two come out: the catalogue holds no sectors, so "boards" has no entry.
  // toMatchObject also compares the lengths of arrays, which means an extra scope or a third item
  // would fail the test. The limit of 2 applies to each scope by itself.
  expect(found).toMatchObject([
    { key: 'star', hasMore: true, items: [{ code: '688001' }, { pickerSubcategoryKey: 'star' }] },
    { key: 'hk', hasMore: true, items: [{ market: 'HK' }, { market: 'HK' }] },
  ])
})

// In both cases the keyword is also part of the other symbol: M9999.DCE ends JM9999.DCE, and AAPL
// begins AAPLUSDTPERP. Both must be found, with the exact symbol in front.
test.each([
  ['futures', 'M9999.DCE', 'JM9999.DCE'],
  ['global', 'AAPL', 'binance:AAPLUSDTPERP'],
])('in %s, what is called %s comes before %s', async (category, keyword, other) => {
  connectDataService()
  const { items } = await within(0, fetchCategoryInstruments({ category, keyword }))
  expect(items.map(({ displaySymbol }) => displaySymbol)).toEqual([keyword, other])
})

test.each(['SH', 'US'])('the stocks of %s come in pages', async (market) => {
  connectDataService()
  const read = (page: number, pageSize: number) =>
    within(0, fetchStockListPage({ market, assetType: 'stock', page, pageSize }))
  const [all, third] = [await read(1, 6), await read(3, 2)]
  // Page 3 with two rows to a page skips four, so it must equal the fifth and sixth rows of the
  // page of six. The total of 7 counts a further stock that neither page shows.
  expect(third).toMatchObject({ items: all.items.slice(4), total: 7, meta: { mode: 'universe' } })
  expect(third.items.map((item) => item.market)).toEqual([market, market])
})

test('a search that is sent in a circle fails', async () => {
  connectDataService().intercept(async (_, serve) => {
    const { data } = (await (await serve()).json()) as Success<CatalogPage>
    // Each reply claims that more rows follow and gives the same cursor. The first page records
    // "1", and the second brings it back, which readCatalogPages refuses.
    return Response.json({ ...data, hasMore: true, nextCursor: '1' })
  })
  await expect(within(0, fetchFuturesContracts({ product_id: 'RB' }))).rejects.toThrow('invalid cursor')
})

test('contracts are named after their product, and other names are kept for later', async () => {
  connectDataService().intercept(async (_, serve) => {
    const { data } = (await (await serve()).json()) as Success<CatalogPage>
    // With all names overwritten, a correct contract name can come only from the product table.
    // The localized names are left as served.
    return Response.json({ ...data, instruments: data.instruments.map((row) => ({ ...row, name: 'Other' })) })
  })
  const { items } = await within(0, fetchCategoryInstruments({ category: 'futures' }))
  const nameOf = (symbol: string) => items.find((item) => item.displaySymbol === symbol)?.name
  // The digits 9999 mark the main contract and give the product's name with 主连. The monthly
  // contract gets its own digits after the name, since "Other" has no Chinese characters.
  expect([nameOf('RB9999.SHF'), nameOf('RB2605.SHF')]).toEqual(['螺纹钢主连', '螺纹钢2605'])
  // The search itself registered these names as its rows arrived; nothing else in the test asks
  // for them.
  expect(catalogNamesOf('RB9999.SHF')?.localizedNames['en']).toBe('RB Continuous')

  // The gold symbol's letters belong to a product of another exchange, so the row keeps the name
  // "Other". It must still count as a domestic instrument.
  const gold = items.find((item) => item.displaySymbol?.endsWith('.SGE'))!
  expect({ category: gold.name, isGlobal: isGlobalMarketInstrument(listedStock(gold.displaySymbol!)) }).toEqual({
    category: 'Other',
    isGlobal: false,
  })
})
