/*
 * Runs the quote poller against a test data service and reads the outcome through `readRowQuotes`,
 * the same join of polled and stored quotes that rows use. Ticks are put straight into the quotes
 * store, so no subscription takes part. `quoteStaleness` is checked apart from the poller, on a
 * table of Beijing times.
 */
import { expect, onTestFinished, test } from 'vitest'
import { beijing, connectDataService, listedStock, pass } from '#market-data/dataService.testing.ts'
import { ingestQuote, selectQuote } from '#market-data/quotes/quotesStore.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { quoteStaleness } from './quoteStaleness.ts'
import { readRowQuotes } from './rowQuotes.ts'
import { WatchlistQuotePoller } from './WatchlistQuotePoller.ts'

const SHARE: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock' }
const US_STOCK: StockInfo = { code: 'AAPL', name: '', market: 'US', type: 'stock' }
const STEEL: StockInfo = { code: 'RB2603.SHF', name: '', market: 'FUTURES', type: 'futures' }

function startPoller({ wsConnected }: { wsConnected: boolean }) {
  const service = connectDataService()
  const coin = listedStock('BTC/USDT')
  const key = canonicalSymbolKey(coin)
  // The coin counts as streamed in every test that starts here; only the state of the connection
  // differs.
  const readStream = () => ({ wsPreferred: true, wsConnected, realtimeWatchlistKeySet: new Set([key]) })
  const poller = new WatchlistQuotePoller({ watchlist: [coin], readStream, onPolled: () => {} })
  // Otherwise its timer and its visibility listener would outlive the test.
  onTestFinished(() => poller.dispose())
  // Builds on the quote that the store already holds and changes only the price, the origin and
  // the times.
  const stream = (price: number, timestamp = Date.now()) =>
    ingestQuote({ ...selectQuote(coin)!, price, source: 'ws', transport: 'stream', timestamp, receivedAt: Date.now() })
  return { service, poller, stream, shown: () => readRowQuotes([coin])[key] }
}

test('the poller rests while the stream keeps every row fresh, and takes over when that falls silent', async () => {
  const { service, stream, shown } = startPoller({ wsConnected: true })
  await pass(100)
  const requestsAtStart = service.requestsTo('/').length
  // Forty seconds outlast two checks at the 15 s interval used beside a stream. Each finds the
  // quote fresh and only sets the timer again. The price equals the second, so the last is 40.
  for (let second = 1; second <= 40; second++) {
    stream(second)
    await pass(1000)
  }
  expect({ price: shown()?.price, requests: service.requestsTo('/').length }).toEqual({
    price: 40,
    requests: requestsAtStart,
  })
  // The ticks never went above 40, so a price over 1000 must have come from a poll.
  await pass(120_000)
  expect(shown()?.price).toBeGreaterThan(1000)
})

test('a price outlasts a short outage but not ten minutes, and returns with the service', async () => {
  const { service, shown } = startPoller({ wsConnected: false })
  await pass(100)
  service.cutNetwork()
  await pass(60_000)
  expect(shown()).toBeDefined()
  // Together with the minute before, this makes 600,000 ms, the ten minutes of the title.
  await pass(540_000)
  expect(shown()).toBeUndefined()
  service.intercept()
  // Without a stream a single row is polled every 5 s, or later if the service suggested a longer
  // wait, so the return is given a minute.
  await pass(60_000)
  expect(shown()).toBeDefined()
})

test('a poller that was disposed asks nothing more', async () => {
  const { service, poller } = startPoller({ wsConnected: false })
  poller.dispose()
  // The constructor has already begun a fetch, so requests are counted only after that one has had
  // time to end. The 30 s that follow would hold six polls.
  await pass(100)
  const requests = service.requestsTo('/').length
  await pass(30_000)
  expect(service.requestsTo('/')).toHaveLength(requests)
})

test.each([
  ["Friday's close on Sunday", SHARE, '03-06 15:00:00', '03-08 12:00:00', 'http', false],
  ["Friday's close before Monday opens", SHARE, '03-06 15:00:00', '03-09 09:00:00', 'http', false],
  ["Friday's close once Monday has opened", SHARE, '03-06 15:00:00', '03-09 09:31:00', 'http', true],
  ['a US price across midnight in Beijing', US_STOCK, '03-03 23:50:00', '03-04 00:10:00', 'ws', false],
  ["Friday night's price, which belongs to Monday", STEEL, '03-06 22:00:00', '03-09 10:00:00', 'http', false],
  ['the last price of a contract that expired on Friday', STEEL, '03-06 15:00:00', '03-09 09:01:00', 'http', true],
  ['a last close while the market is open', SHARE, '03-03 09:40:00', '03-03 10:00:00', 'history_fallback', true],
  ['a last close in the evening', SHARE, '03-03 15:00:00', '03-03 20:00:00', 'history_fallback', false],
] as const)('%s', (_, stock, madeAt, now, source, isStale) => {
  const eventTime = beijing(madeAt)
  // Friday's close at 09:00 on Monday is compared with Friday, the last day that has opened, and
  // passes. At 09:31 that day is Monday, so the close is stale. Steel traded on Friday night
  // already belongs to Monday.
  expect(quoteStaleness(stock, { eventTime, source, isSuspended: false }, beijing(now))).toEqual(
    isStale ? { asOfMs: eventTime } : undefined,
  )
})

test.each(['03-03 08:00:00', '03-03 09:20:00', '03-03 10:00:00', '03-08 12:00:00'])(
  'a share that was suspended months ago shows as such on %s',
  async (now) => {
    // The service's clock is set to the tested time, which falls before the open, within trading
    // hours or on a Sunday.
    connectDataService(beijing(now))
    const share = listedStock('600666.SH')
    const poller = new WatchlistQuotePoller({
      watchlist: [share],
      // Nothing is connected or streamed here, so the quote has to come from the poll.
      readStream: () => ({ wsPreferred: true, wsConnected: false, realtimeWatchlistKeySet: new Set() }),
      onPolled: () => {},
    })
    onTestFinished(() => poller.dispose())
    await pass(100)
    expect(readRowQuotes([share])[canonicalSymbolKey(share)]).toMatchObject({ isSuspended: true, changePercent: 0 })
  },
)
