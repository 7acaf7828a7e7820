// Every field in which people type or paste an instrument reads the same spellings.
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { searchForComposer } from '#agent/composer/mentions/instrumentSearch.ts'
import { rankSymbolCandidates } from '#chart/host/quick-search/rankSymbolCandidates.ts'
import { searchCharacterOf } from '#chart/host/quick-search/searchCharacterOf.ts'
import {
  importWatchlistEntries,
  parseWatchlistEntries,
} from '#features/first-steps/first-minute/veteran/importWatchlistEntries.ts'
import { pickerSearchScopes } from '#features/picker/categories/categoryRules.ts'
import { rankPickerSearchResults } from '#features/picker/search/rankPickerSearchResults.ts'
import type { ImportAssetId, ImportMarketId } from '#features/watchlist/import/importTables.ts'
import { parseImportText } from '#features/watchlist/import/parseImportText.ts'
import { verifyImportStocks } from '#features/watchlist/import/verifyImportStocks.ts'
import { lookUpWritten } from '#local-services/data/catalogue/searchCatalogue.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { beijing, connectDataService, within } from '#market-data/dataService.testing.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { fetchCatalogStockPage } from '#market-data/instruments/categories/catalogSearches.ts'
import { defaultPickerCategories } from '#market-data/instruments/categories/pickerCategories.ts'
import { pinyinKeys } from '#market-data/instruments/pinyin/pinyinKeys.ts'
import { scoreQuickJumpPinyin } from '#market-data/instruments/pinyin/scoreQuickJumpPinyin.ts'
import { searchUniverse } from '#market-data/instruments/searchUniverse.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { EDITION } from '#packages/core/markets/edition.ts'

const NOW_MS = beijing('12-22 10:00')

async function findOnChart(typed: string): Promise<string | undefined> {
  let query = ''
  for (const key of typed) {
    const code = `Digit${key.normalize('NFKC')}`
    query += searchCharacterOf({ key, code }, query !== '') ?? ''
  }
  const { items } = await searchUniverse({ keyword: query, limit: 12, pickerOnly: true })
  return codeOf(rankSymbolCandidates(items, query, 6, scoreQuickJumpPinyin, items)[0])
}

async function findInPicker(keyword: string): Promise<string | undefined> {
  const scopes = pickerSearchScopes(defaultPickerCategories(), new Set())
  const results = await marketDataApi.searchPickerCatalogGroups({ keyword, scopes, limit: 50 })
  return codeOf(rankPickerSearchResults(results, keyword, { edition: EDITION, pinyinKeys })[0])
}

async function importInDialog(text: string, tab: [ImportMarketId, ImportAssetId]): Promise<string> {
  const results = await verifyImportStocks(parseImportText(text, ...tab).stocks)
  return results.flatMap(({ stock, verified }) => (verified ? toQualifiedCode(stock) : [])).join()
}

async function importInFirstMinute(text: string): Promise<string> {
  const added: string[] = []
  await importWatchlistEntries<StockInfo>(parseWatchlistEntries(text).entries, {
    search: async ({ query }) => (await fetchCatalogStockPage({ keyword: query, pageSize: 20 })).items,
    add(stock) {
      added.push(toQualifiedCode(stock))
      return 'ok'
    },
  })
  return added.join()
}

const codeOf = (stock: StockInfo | undefined) => stock && toQualifiedCode(stock)

/** The dialog takes codes only, on the tab of their market. */
test.each<[typed: string, symbol: string, tab?: [ImportMarketId, ImportAssetId]]>([
  ['SH600519', '600519.SH', ['cn', 'stock']],
  ['sz000001', '000001.SZ', ['cn', 'stock']],
  ['SSE:600519', '600519.SH', ['cn', 'stock']],
  ['６００５１９', '600519.SH', ['cn', 'stock']],
  ['HK00700', '00700.HK', ['cn', 'stock']],
  ['700.hk', '00700.HK', ['hk', 'stock']],
  ['HK:0700', '00700.HK', ['hk', 'stock']],
  ['NASDAQ:AAPL', 'AAPL', ['us', 'stock']],
  // The perpetual AAPL/USDT begins with the same letters.
  ['AAPL.US', 'AAPL', ['us', 'stock']],
  ['$AAPL', 'AAPL', ['us', 'stock']],
  ['岚川酒业(600519)', '600519.SH', ['cn', 'stock']],
  ['$岚川酒业(SH600519)$', '600519.SH', ['cn', 'stock']],
  ['600519 岚川酒业', '600519.SH', ['cn', 'stock']],
  ['岚川酒业 600519.SH', '600519.SH', ['cn', 'stock']],
  ['上证指数(000001)', '000001.SH', ['cn', 'index']],
  ['沪深 300', '000300.SH'],
  ['科创 50', '000688.SH'],
  ['RB 2703', 'RB2703.SHF', ['futures', 'futures']],
  ['SH2703', 'SH2703.ZCE', ['futures', 'futures']],
  ['btc usdt', 'BTC/USDT', ['global', 'crypto']],
  ['BTC/USDT', 'BTC/USDT', ['global', 'crypto']],
  ['Au99.99', 'AU9999.SGE', ['futures', 'futures']],
  ['AU(T+D)', 'AU(T+D).SGE', ['futures', 'futures']],
  ['autd', 'AU(T+D).SGE', ['futures', 'futures']],
  ['COMEX:GC1', 'GC1', ['global', 'commodity']],
  ['TA702', 'TA2702.ZCE', ['futures', 'futures']],
  ['RB主连', 'RB9999.SHF'],
  ['CME:ES1!', 'ES1', ['global', 'commodity']],
  ['005930.KS', '005930.KR'],
])('"%s" means %s wherever it is typed', async (typed, symbol, tab) => {
  await speak('zh-CN')
  connectDataService(NOW_MS)
  const find = async () => {
    const { items } = await searchUniverse({ keyword: typed, limit: 12 })
    return {
      search: codeOf(items[0]),
      picker: await findInPicker(typed),
      // Nobody types Chinese characters on a chart: there an input method has no field.
      chart: /\p{Script=Han}/u.test(typed) ? symbol : await findOnChart(typed),
      mention: codeOf((await searchForComposer(typed, [], new AbortController().signal))[0]),
      agent: lookUpWritten(market.catalogueAt(NOW_MS), typed).map(({ displaySymbol }) => displaySymbol)[0],
      dialog: tab ? await importInDialog(typed, tab) : symbol,
      firstMinute: await importInFirstMinute(typed),
    }
  }
  expect(await within(120_000, find())).toEqual({
    search: symbol,
    picker: symbol,
    chart: symbol,
    mention: symbol,
    agent: symbol,
    dialog: symbol,
    firstMinute: symbol,
  })
})

test.each([
  { typed: 'AU9999.SHF', dialog: 'AU9999.SHF', firstMinute: 'AU9999.SHF' },
  { typed: 'S&P', dialog: '', firstMinute: '' },
])('an import takes no other contract for $typed', async ({ typed, ...expected }) => {
  connectDataService(NOW_MS)
  expect({
    dialog: await within(10_000, importInDialog(typed, ['futures', 'futures'])),
    firstMinute: await within(10_000, importInFirstMinute(typed)),
  }).toEqual(expected)
})

test('a search for "S&P" finds the index, and not the futures of the product SP', async () => {
  connectDataService(NOW_MS)
  const find = async () => ({
    picker: await findInPicker('S&P'),
    mention: codeOf((await searchForComposer('S&P', [], new AbortController().signal))[0]),
  })
  expect(await within(10_000, find())).toEqual({ picker: 'SPX', mention: 'SPX' })
})

test('an import takes no company whose code only begins like the one that was written', async () => {
  connectDataService(NOW_MS)
  const importBoth = async (text: string) => [
    await importInDialog(text, ['us', 'stock']),
    await importInFirstMinute(text),
  ]
  const { items } = await within(10_000, searchUniverse({ keyword: 'NYSE:KO', limit: 12 }))
  expect({
    listed: items.map(toQualifiedCode),
    withExchange: await within(10_000, importBoth('NYSE:KO')),
    halfCode: await within(10_000, importBoth('KOL')),
  }).toEqual({ listed: ['KOLQ'], withExchange: ['', ''], halfCode: ['', ''] })
})
