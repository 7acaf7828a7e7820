import { expect, test, vi } from 'vitest'
import { beijing, connectDataService, listedStock, within } from '#market-data/dataService.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { MarketQuoteSnapshot } from '#packages/core/wire/quotes.ts'
import { fetchAuctionRows } from './fetchAuctionRows.ts'
import { buildCnQuoteOverlay } from './marketWideQuotes.ts'
import { toScreenerRow, toScreenerSnapshot } from './screenerRows.ts'

test('the overlay tells a stock from the index with its code, and says what it lacks', async () => {
  let sent: MarketQuoteSnapshot['quotes'] = []
  // The interceptor edits the same quote objects that `sent` keeps, so the expected figures come
  // from what was really delivered. `sent` is filled only once the overlay has been awaited.
  connectDataService().intercept(async (_, serve) => {
    const reply = (await (await serve()).json()) as MarketQuoteSnapshot
    const quotes = (sent = reply.quotes.filter(({ instrumentId }) => /000001|600519/.test(instrumentId)))
    // A price of 0 makes this quote unusable: it still counts among the three quotes but gets no
    // overlay entry, hence 2/4 below.
    quotes.find(({ instrumentId }) => instrumentId.endsWith('600519'))!.last = 0
    return Response.json({ ...reply, quotes, universeCount: 4 })
  })
  const { items, coverage, degradedReason } = await within(1000, buildCnQuoteOverlay())
  expect(new Set(items.keys())).toEqual(
    new Set(['000001.SH', '000001.SZ'].map((symbol) => listedStock(symbol).instrumentId)),
  )
  const { last, previousClose, volume, turnover, asOfMs } = sent.find(({ last: price }) => price)!
  expect([...items.values()][0]).toEqual({
    last,
    preClose: previousClose,
    changePercent: ((last! - previousClose!) / previousClose!) * 100,
    volume,
    turnoverAmount: turnover,
    tsMs: asOfMs,
  })
  expect(coverage).toMatchObject({ quoteCount: 3, resolutionFailureCount: 1, complete: false })
  expect(degradedReason).toBe('Market Data V3 overlay coverage incomplete (2/4)')
})

test.each([
  [{ market: 'hk' }, 'Shared quote snapshot is not available for market HK'],
  [{ signal: AbortSignal.abort() }, 'Market Data V3 overlay aborted'],
])('an overlay that cannot be read gives its reason', async (options, degradedReason) => {
  connectDataService()
  expect(await buildCnQuoteOverlay(options)).toMatchObject({ degradedReason, coverage: { complete: false } })
})

// Friday 27 February to Monday 2 March counts 2, as the weekend is skipped. A listing date after
// the trade date gives 6, and the count for 1999 stops at 7.
test.each([
  { listDate: '2026-03-02', days: 1, isNewListing: true, changeBasis: 'issue_price' },
  { listDate: 20260227, days: 2, isNewListing: true, changeBasis: 'previous_close' },
  { listDate: '20260303', days: 6, isNewListing: false },
  { listDate: '19990101', days: 7, isNewListing: false },
])('on Monday 2 March a stock listed on $listDate has traded $days days', ({ listDate, days, ...expected }) => {
  const row = toScreenerRow({ symbol: '688001.sh', close: '9.5', listDate }, '20260302')
  expect(row).toMatchObject({ ...expected, listingTradingDays: days, listingBoard: 'star', close: 9.5, pb: null })
})

test('a screener answer with unusable rows is partial', () => {
  // Only A survives, as B has no positive close and the last row no symbol. The required rows
  // default to the expected 4, so 1 of 4 is partial.
  const items = [{ symbol: 'A', close: 1 }, { symbol: 'B', close: 0 }, { close: 1 }]
  const { meta } = toScreenerSnapshot({ items, tradeDate: '20260302', meta: { expectedRows: 4 } })
  expect(meta).toMatchObject({ state: 'partial', rowCount: 1, coverage: 0.25, expectedTradeDate: '20260302' })
})

test.each([
  { at: '09:20:00', requests: 2 },
  { at: '09:30:00', requests: 2 },
  { at: '09:41:00', requests: 1 },
])('auction rows read at $at and 20 s later take $requests requests', async ({ at, requests }) => {
  // Both spellings of the date share one request. The read 20 s later asks again at 09:20 and
  // 09:30, but not at 09:41.
  const service = connectDataService(beijing(`03-03 ${at}`))
  await within(1000, Promise.all([fetchAuctionRows('20260303'), fetchAuctionRows('2026-03-03')]))
  vi.advanceTimersByTime(20_000)
  await within(1000, fetchAuctionRows('20260303'))
  expect(service.requestsTo(DATA_ROUTES.reference)).toHaveLength(requests)
})
