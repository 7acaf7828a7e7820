/*
 * Follows an import from pasted text to the message at its end. The first tests send text through
 * the parser and the verification against a test data service, the next ones check how overlong
 * text is shortened, and the last ones replace the store's action to see what the user is told.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import { connectDataService, within } from '#market-data/dataService.testing.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { importWatchlistStocks } from './importWatchlistStocks.ts'
import { MAX_IMPORT_TEXT_LENGTH, type ImportAssetId, type ImportMarketId } from './importTables.ts'
import { limitImportText, parseImportText } from './parseImportText.ts'
import { verifyImportStocks } from './verifyImportStocks.ts'

/**
 * Puts the whole outcome in one string: for each parsed instrument its qualified code or the
 * reason for its refusal, then the unreadable tokens, each after a question mark.
 */
async function verify(text: string, marketId: ImportMarketId, assetId: ImportAssetId): Promise<string> {
  const { stocks, invalidTokens } = parseImportText(text, marketId, assetId)
  const results = await within(60_000, verifyImportStocks(stocks))
  return [
    ...results.map(({ stock, reason }) => reason ?? toQualifiedCode(stock)),
    ...invalidTokens.map((token) => `?${token}`),
  ].join(' ')
}

// Market, asset, text and expected outcome. The same digits depend on the asset: `000001` is
// 000001.SZ as a stock and 000001.SH as an index. Other spellings of one instrument, full-width
// digits among them, give a single result.
test.each<[ImportMarketId, ImportAssetId, string, string]>([
  ['cn', 'stock', 'SH600519，600519.SH；６００５１９ sz.000001 HK:700', '600519.SH 000001.SZ 00700.HK'],
  ['cn', 'stock', 'Code\r\n"600526"\r\n\'000001\t名称', '600526.SH 000001.SZ ?Code ?名称'],
  ['cn', 'stock', '岚川酒业(600519) 600526.SS SHSE.600519 000001.XSHE ="600519"', '600519.SH 600526.SH 000001.SZ'],
  ['cn', 'stock', 'NASDAQ:AAPL,NYSE:SPY,SSE:600519,BINANCE:BTCUSDT', 'AAPL SPY 600519.SH BTC/USDT'],
  ['cn', 'stock', '000155 600520', 'not-found not-found'],
  ['cn', 'stock', '7203.JP', 'not-found'],
  ['cn', 'index', '000001 399006', '000001.SH 399006.SZ'],
  ['cn', 'etf', '510300 159915', '510300.SH 159915.SZ'],
  ['hk', 'stock', '700 2800 HSI', '00700.HK 02800.HK HSI.HK'],
  ['us', 'stock', '苹果 MSFT spy BTCUSDT', 'AAPL not-found SPY not-found'],
  ['us', 'index', 'SPX', 'SPX'],
  ['futures', 'futures', 'rb IF9999 au2606.SHFE RB1001', 'RB9999.SHF IF9999.CFX AU2606.SHF not-found'],
  ['global', 'forex', 'eur-usd eurusd XAU/USD', 'EUR/USD XAU/USD'],
  ['global', 'crypto', 'btc ETHUSDT SOL/USDC', 'BTC/USDT ETH/USDT not-found'],
  ['global', 'commodity', 'xau GC1', 'XAU/USD GC1'],
])('under %s/%s, %j gives %s', async (marketId, assetId, text, expected) => {
  connectDataService()
  expect(await verify(text, marketId, assetId)).toBe(expected)
})

test('250 codes give 200 instruments, which one request verifies', async () => {
  const service = connectDataService()
  // 600000 to 600249 and the question marks make 251 tokens. The last one is counted but not
  // reported as invalid, because the limit of 200 instruments was reached before it.
  const parsed = parseImportText(`${Array.from({ length: 250 }, (_, i) => 600000 + i).join('\n')}\n???`, 'cn', 'stock')
  await within(0, verifyImportStocks(parsed.stocks))
  expect({ ...parsed, stocks: parsed.stocks.length, requests: service.requestsTo('/').length }).toEqual({
    stocks: 200,
    totalTokens: 251,
    invalidTokens: [],
    requests: 1,
  })
})

test("a broker's long table keeps each of its codes", () => {
  const codes = Array.from({ length: 150 }, (_, index) => String(600000 + index))
  // The thousands separators are commas, which elsewhere separate codes, so these figures must not
  // yield codes of their own.
  const figures = '4,200\t4,100\t67.046\t77.96\t327,432.00\t+45,838.80\t+16.28%\t-1,204.50\t12.31%\t1.08'
  const table = codes.map((code) => `${code}\t岚川酒业股份\t${figures}\t上海证券交易所`).join('\n')
  // Makes sure that the table really exceeds the limit. A shorter one would pass without being
  // condensed.
  expect(table.length).toBeGreaterThan(MAX_IMPORT_TEXT_LENGTH)
  const { text, isCut } = limitImportText(table)
  // Only the first six characters are compared, since the expected codes are bare digits.
  const found = parseImportText(text, 'cn', 'stock').stocks.map(({ code }) => code.slice(0, 6))
  expect({ isCut, found }).toEqual({ isCut: false, found: codes })
})

test('a code that the length limit would cut goes whole', () => {
  // 2,999 times four characters make 11,996, which leaves room for four more. `02800` needs five
  // and is dropped whole, while `2800` fits exactly and only the 5 after it is lost.
  const longest = '700 '.repeat(MAX_IMPORT_TEXT_LENGTH / 4 - 1)
  expect(limitImportText(`${longest}02800`)).toEqual({ text: longest.trim(), isCut: true })
  expect(limitImportText(`${longest}2800 5`)).toEqual({ text: `${longest}2800`, isCut: true })
})

test('a long list of names keeps its beginning', () => {
  // 2,400 names of seven characters with their spaces make 16,800, well above 12,000. The end of
  // the result shows that the last name kept is a complete one.
  const names = '岚川酒业股份 '.repeat(MAX_IMPORT_TEXT_LENGTH / 5)
  const { text, isCut } = limitImportText(names)
  expect({ isCut, isBeginning: names.startsWith(text), last: text.slice(-7) }).toEqual({
    isCut: true,
    isBeginning: true,
    last: ' 岚川酒业股份',
  })
})

test('a failure is asked about again, and a success is not', async () => {
  const service = connectDataService()
  await verify('600519', 'cn', 'stock')
  // From here on, 600519 can only come from what the first call learned. The failure of 600526
  // must not be remembered in the same way, so the last request asks for that code alone.
  service.cutNetwork()
  expect(await verify('600519 600526', 'cn', 'stock')).toBe('600519.SH catalog-unavailable')
  service.intercept()
  expect(await verify('600519 600526', 'cn', 'stock')).toBe('600519.SH 600526.SH')
  expect(await service.requestsTo(DATA_ROUTES.resolve).at(-1)!.json()).toEqual({ lookups: ['600526.SH'] })
})

test.each([
  { result: { success: 2, duplicate: 1 }, told: 'success 2 added, 1 already in the watchlist' },
  { result: { duplicate: 2, grouped: 1 }, told: 'success 2 already in the watchlist, 1 of them put into the group' },
  { result: { duplicate: 2 }, told: 'info 2 already in the watchlist' },
  {
    result: { success: 1, noData: 1, failed: 2, reason: 'Too many' },
    told: 'warning 1 added, 1 without market data, 2 failed · Too many',
  },
  { result: { failed: 2, reason: 'Too many' }, told: 'Nothing was imported: 2 failed · Too many' },
  { result: {}, told: 'info There was nothing to import' },
])('an import of $result says "$told"', async ({ result, told }) => {
  // The expected texts are English, so the language has to be set before any message is made.
  await speak('en')
  const all = { success: 0, duplicate: 0, grouped: 0, noData: 0, failed: 0, ...result }
  // The store answers with these counts whatever it is given, which is why an empty list is enough
  // below.
  useAppStore.setState({ addManyToWatchlist: () => Promise.resolve(all) })
  const failure = await importWatchlistStocks([]).then(
    () => undefined,
    (error: Error) => error.message,
  )
  const toast = toastStore.getState().toasts.at(-1)
  // A rejected import is compared by its message alone, and a resolved one by the type and title
  // of the latest toast.
  expect(failure ?? `${toast?.type} ${toast?.title}`).toBe(told)
})
