/*
 * Runs the single and the batch resolver, the prefetch, the catalogue client and the quote request
 * against a simulated data service. Each test connects its own service first, then shapes failures
 * with an interceptor, a fault or a cut network; calling `intercept` without a handler brings
 * normal answers back. Counts of requests by route show what was shared, remembered or asked for
 * again, and moving the timers forward takes the code past its cooldowns and retries.
 */
import { expect, test, vi } from 'vitest'
import { connectDataService, listedStocks } from '#market-data/dataService.testing.ts'
import { fetchQuoteSnapshotsV3 } from '#market-data/quotes/fetchQuoteSnapshotsV3.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { loadInstrumentCatalogByAssetClass, searchInstrumentGroups } from './catalogClient.ts'
import { fetchInstrumentBindings, resolveInstrumentId, resolveInstrumentStatus } from './resolveInstrument.ts'
import { findRegisteredInstrument } from './instrumentRegistry.ts'
import {
  prefetchInstrumentLookups,
  resolveInstrumentIdsBatch,
  retryFailedPrefetches,
} from './resolveInstrumentIdsBatch.ts'

const SHARE = { code: '600519', market: 'SH' }

// The rows pair spellings that are easily confused: the bare code 000001 is an index in Shanghai
// and a share in Shenzhen, and an identifier of one venue has to win over the pair's text beside
// it.
test.each([
  [{ code: '000001', market: 'SH' }, 'cn.index.sse.000001'],
  [{ code: '000001', displaySymbol: '000001', market: 'SZ' }, 'cn.stock.szse.000001'],
  [{ code: 'SSE.600519' }, 'cn.stock.sse.600519'],
  [{ code: '700', market: 'HK' }, 'global.hk-stock.infoway.00700-hk'],
  [{ instrumentId: 'hk.stock.hkex.00700' }, 'global.hk-stock.infoway.00700-hk'],
  [{ code: 'aapl.us' }, 'global.us-stock.infoway.aapl-us'],
  [{ code: 'btcusdt' }, 'global.crypto-spot.binance.btcusdt'],
  [{ code: 'BTC/USDT', instrumentId: 'global.crypto-spot.okx.btcusdt' }, 'global.crypto-spot.okx.btcusdt'],
  [{ code: 'KQ.m@SHFE.rb' }, 'cn.futures-continuous.shfe.rb'],
  [{ code: 'KQ.i@SHFE.rb' }, 'cn.futures.shfe.rb8888'],
  [{ code: '现货黄金' }, 'global.commodity.infoway.xauusd'],
])('%j is %s, whatever else the page has seen, and is asked for once', async (symbol, instrumentId) => {
  const service = connectDataService()
  // Puts lookalikes into the registry first, so that a resolver which took a bare code or a pair
  // from there without regard to market or venue would give the wrong identifier.
  await prefetchInstrumentLookups(['000001', 'BTC/USDT', 'RB9999.SHF'])
  expect(await resolveInstrumentId(symbol)).toBe(instrumentId)
  // With the network gone, the second answer can come only from what the first one left in memory.
  service.cutNetwork()
  expect(await resolveInstrumentId(symbol)).toBe(instrumentId)
})

// Only the busy failure starts the 30-second timer. The outage and the refusal stay in the failed
// set until `retryFailedPrefetches` is called or the return of the service sets it off.
test.each([
  { failure: 'an outage', status: 0, isTriedAgain: false },
  { failure: 'a busy service', status: 429, isTriedAgain: true },
  { failure: 'a refusal', status: 400, isTriedAgain: false },
])('names that $failure has kept back are asked for again by themselves: $isTriedAgain', async (given) => {
  const service = connectDataService()
  if (given.status === 0) service.cutNetwork()
  else service.intercept(async () => new Response('{}', { status: given.status }))
  const asked = prefetchInstrumentLookups(['600519.SH'])
  // A busy service is asked once more at once.
  await vi.advanceTimersByTimeAsync(5000)
  await asked
  service.intercept()
  // Sends nothing although the service answers again: the failed lookup still has its settled
  // promise, and a prefetch waits for that instead of asking anew.
  await prefetchInstrumentLookups(['600519.SH'])
  const countBefore = service.requestsTo(DATA_ROUTES.resolve).length
  await vi.advanceTimersByTimeAsync(30_000)
  // `Number` turns the expectation into a count: one more request within the 30 seconds for status
  // 429, none for the others.
  expect(service.requestsTo(DATA_ROUTES.resolve).length - countBefore).toBe(Number(given.isTriedAgain))
  // As the page does once it is connected again.
  await retryFailedPrefetches()
  // After status 429 the timer has already emptied the failed set, so the retry above has nothing
  // to ask for. This call waits for the timer's own request, should it still be under way.
  await prefetchInstrumentLookups(['600519.SH'])
  expect(findRegisteredInstrument('600519.SH')).toMatchObject({ instrumentId: 'cn.stock.sse.600519' })
})

// Passing the type along lets symbols be grouped by asset class, so groups of three or more take
// the batch route. The comparison is by position, which also proves that the results keep the
// order of the symbols.
test('every listed instrument is found again by its code and market', async () => {
  connectDataService()
  const stocks = listedStocks()
  const results = await resolveInstrumentIdsBatch(stocks.map(({ code, market, type }) => ({ code, market, type })))
  expect(results).toEqual(stocks.map(({ instrumentId }) => ({ status: 'resolved', instrumentId })))
})

// The refusals arise at different stages: an empty identity and an unsupported record fail before
// any request, a missing identifier when its row is read, and the other two when a match is picked
// from the search's rows.
test.each([
  [{}, 'invalid_identity'],
  [{ ...SHARE, availabilityStatus: 'unsupported' }, 'unsupported'],
  [{ code: '60051', market: 'SH' }, 'not_found'],
  [{ instrumentId: 'cn.stock.sse.609999' }, 'not_found'],
  [{ code: '比特币' }, 'ambiguous'],
])('%j is refused as %s', async (symbol, reason) => {
  connectDataService()
  await expect(resolveInstrumentId(symbol)).rejects.toMatchObject({ name: 'MarketInstrumentResolutionError', reason })
})

test('callers share one request, which outlives the abort of the first', async () => {
  const service = connectDataService()
  const leaving = new AbortController()
  // Both calls start in the same tick. The first runs without a pause until its flight is stored,
  // so the second finds that flight and joins it.
  const [left, staying] = [resolveInstrumentId(SHARE, leaving.signal), resolveInstrumentId(SHARE)]
  leaving.abort()
  // The abort rejects this caller's own wait, while the request beneath goes on without a signal.
  await expect(left).rejects.toMatchObject({ name: 'AbortError' })
  expect(await staying).toBe('cn.stock.sse.600519')
  expect(service.requestsTo(DATA_ROUTES.instruments)).toHaveLength(1)
})

test.each([
  { failure: 'an unknown code', code: '609999', status: undefined, rememberedMs: 60_000 },
  { failure: 'a failure of the service', code: '600519', status: 500, rememberedMs: 1000 },
])('$failure is remembered for $rememberedMs ms', async ({ code, status, rememberedMs }) => {
  const service = connectDataService()
  service.faults.add({ kind: 'route', path: DATA_ROUTES.instruments, status })
  const requestsAfter = async (waitMs: number) => {
    vi.advanceTimersByTime(waitMs)
    await expect(resolveInstrumentId({ code, market: 'SH' })).rejects.toBeInstanceOf(Error)
    return service.requestsTo(DATA_ROUTES.instruments).length
  }
  // The waits add up to exactly the remembered time. For 60,000 ms the calls come at 0, 59,999 and
  // 60,000: the second still gets the stored error, and the third asks again because the
  // cooldown's end is no longer later than now.
  expect([await requestsAfter(0), await requestsAfter(rememberedMs - 1), await requestsAfter(1)]).toEqual([1, 1, 2])
})

// Any status other than "inactive" is reported as active, which is why a suspended stock counts as
// such.
test('a delisted stock is inactive, a suspended one active, and without the service nothing is known', async () => {
  const service = connectDataService()
  const statusOf = async (code: string) => (await resolveInstrumentStatus({ code })).status
  expect([await statusOf('000155.SZ'), await statusOf('600666.SH')]).toEqual(['inactive', 'active'])
  expect((await fetchInstrumentBindings(SHARE))?.dataPlan.adjustmentSupported).toBe(true)
  service.cutNetwork()
  // AAPL has not been looked up before the cut, so no cache can answer. The status lookup turns
  // the service's failure into "unknown", and the bindings lookup turns it into null.
  expect([await statusOf('AAPL'), await fetchInstrumentBindings({ code: 'AAPL' })]).toEqual(['unknown', null])
})

// Three codes are needed, since a smaller group would be resolved one by one. The empty list of
// results makes the batch answer fail as a whole, and that leads to the catalogue.
test('a batch whose route leaves a lookup out is picked from the catalogue', async () => {
  const service = connectDataService()
  service.intercept(({ url }, serve) =>
    url.endsWith(':resolve') ? Response.json({ success: true, data: { results: [] } }) : serve(),
  )
  const results = await resolveInstrumentIdsBatch(['600519.SH', '609999.SH', '000001.SZ'].map((code) => ({ code })))
  expect(results).toMatchObject([
    { instrumentId: 'cn.stock.sse.600519' },
    { reason: { reason: 'not_found' } },
    { instrumentId: 'cn.stock.szse.000001' },
  ])
})

test('a catalogue that repeats its cursor fails, and is not kept', async () => {
  const service = connectDataService()
  // Every page promises more under the same cursor, so a reader that merely followed it would
  // never come to an end.
  service.intercept(() => Response.json({ success: true, data: { hasMore: true, nextCursor: 'again' } }))
  await expect(loadInstrumentCatalogByAssetClass('fx')).rejects.toThrow('invalid cursor for fx')
  service.intercept()
  // The second load succeeds only if the failed one has not been stored as the catalogue of this
  // class.
  expect(await loadInstrumentCatalogByAssetClass('fx')).toHaveLength(12)
})

// One code matches a share and an index, and the limit of one still leaves each group its own row.
test('a search sorts its rows into the groups asked for', async () => {
  connectDataService()
  const groups = ['cn-stock', 'cn-index'].map((key) => ({ key, filters: [{ assetClass: key }] }))
  const found = await searchInstrumentGroups({ query: '000001', limit: 1, groups })
  expect(found.map(({ instruments }) => instruments[0]?.displaySymbol)).toEqual(['000001.SZ', '000001.SH'])
})

test('quotes are asked for once for each identifier, in as many requests as it takes', async () => {
  const service = connectDataService()
  const unknown = Array.from({ length: 500 }, (_, n) => `cn.stock.sse.9${n}`)
  // Trimming, lower case and the removal of the repeat and the blank leave 500 + 1 = 501
  // identifiers, which take two requests.
  const snapshots = await fetchQuoteSnapshotsV3([...unknown, ' CN.STOCK.SSE.600519 ', 'cn.stock.sse.600519', ''])
  expect(snapshots).toMatchObject({ quotes: [{ instrumentId: 'cn.stock.sse.600519' }], rejectedInstrumentIds: unknown })
  expect(service.requestsTo(DATA_ROUTES.quotes)).toHaveLength(2)
})
