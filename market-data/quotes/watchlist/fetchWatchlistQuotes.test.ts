/*
 * Runs whole refreshes of a watchlist against a simulated quote service, and checks which rows are
 * read, what they show and how long a failure holds back further reads. The helper carries the
 * quotes of one refresh into the next, so the order of refreshes, streamed prices and clock steps
 * matters. Replies are spoiled or replaced to bring about refusals, faults and aborts.
 */
import { expect, test, vi } from 'vitest'
import { listedStock, pass, within } from '#market-data/dataService.testing.ts'
import { connectQuoteService, failWith, NEVER } from '#market-data/quotes/quotes.testing.ts'
import { ingestQuote, selectQuote, toSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { QuoteSnapshotResponseV3 } from '#packages/core/wire/quotes.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { fetchWatchlistQuotes } from './fetchWatchlistQuotes.ts'
import type { WatchlistQuotes } from './WatchlistQuote.ts'

/** A panel that passes the quotes of each refresh on to the next. */
function openWatchlist(...rows: (string | StockInfo)[]) {
  const service = connectQuoteService()
  const watchlist = rows.map((row) => (typeof row === 'string' ? listedStock(row) : row))
  const keys = watchlist.map(canonicalSymbolKey)
  let previousQuotes: WatchlistQuotes = {}
  const refresh = async (signal?: AbortSignal) => {
    // Every row counts as subscribed on a live connection, so while its market is open only the
    // source and age of its previous record decide whether it is read.
    const stream = { wsPreferred: true, wsConnected: true, realtimeWatchlistKeySet: new Set(keys) }
    const result = await within(12_000, fetchWatchlistQuotes({ watchlist, previousQuotes, ...stream, signal }))
    previousQuotes = result.quotes
    return { ...result, shown: keys.map((key) => result.quotes[key]) }
  }
  const stream = (index: number, price: number) =>
    ingestQuote({
      ...toSnapshotQuote(watchlist[index], { price, preClose: 1, time: Date.now() + 1 }),
      transport: 'stream',
    })
  return { ...service, watchlist, refresh, stream }
}

test('rows show what the store holds, futures against their settlement, and rows without identifier too', async () => {
  const plain: StockInfo = { code: '000001', name: '', market: 'SZ', type: 'stock' }
  const { refresh, watchlist } = openWatchlist('RB9999.SHF', '000001.SH', plain)
  const { shown } = await refresh()
  expect(shown.map((quote) => quote?.price)).toEqual(watchlist.map((stock) => selectQuote(stock)!.price))
  expect(shown[0]!.change).toBe(shown[0]!.price - shown[0]!.previousSettlement!)
})

test('a row is left to the stream for the window of its market, and keeps its record meanwhile', async () => {
  const { refresh, stream, askedIds, watchlist } = openWatchlist('BTC/USDT', '600519.SH')
  stream(0, 7)
  stream(1, 8)
  await pass(50)
  const first = await refresh()
  expect(first.shown).toMatchObject([
    { price: 7, source: 'ws' },
    { price: 8, source: 'ws' },
  ])

  // This is past the 30 seconds allowed to crypto but within the usual 90, so only the first row
  // is asked for.
  vi.advanceTimersByTime(31_000)
  const second = await refresh()
  expect((await askedIds()).at(-1)).toEqual([watchlist[0]!.instrumentId])
  expect(second.shown[0]?.source).toBe('http')
  // The very same object must come back, since a new one with equal figures would have the row
  // drawn again.
  expect(second.shown[1]).toBe(first.shown[1])

  stream(1, 9)
  expect((await refresh()).shown[1]?.price).toBe(9)
  vi.advanceTimersByTime(90_000)
  expect((await refresh()).shown[1]?.source).toBe('http')
})

test.each<[string, (reply: QuoteSnapshotResponseV3) => unknown]>([
  ['no quote', (reply) => (reply.quotes = [])],
  ['a price of 0', ({ quotes }) => (quotes[0]!.last = 0)],
  ['no price', ({ quotes }) => (quotes[0]!.last = null)],
  ['an unknown field', ({ quotes }) => Object.assign(quotes[0]!, { last: 1, extra: 1 })],
  ['an older quote', ({ quotes }) => Object.assign(quotes[0]!, { last: 1, asOfMs: 1 })],
])('after a reply with %s the row keeps its price', async (_, spoil) => {
  const { refresh, rewriteQuotes } = openWatchlist('BTC/USDT')
  const { price } = (await refresh()).shown[0]!
  // Shared reads answer from memory for 3 seconds, so the clock must pass that before a spoiled
  // reply can arrive.
  vi.advanceTimersByTime(6000)
  rewriteQuotes(spoil)
  expect((await refresh()).shown).toMatchObject([{ price }])
})

test('a refused row shows a placeholder, and a stale quote is marked as history', async () => {
  const { refresh, rewriteQuotes } = openWatchlist('BTC/USDT', '600519.SH')
  await refresh()
  vi.advanceTimersByTime(6000)
  rewriteQuotes((reply) => {
    reply.deniedInstrumentIds = [reply.quotes.shift()!.instrumentId]
    // The shift above removed the refused quote, so index 0 is now the quote of the second row.
    reply.quotes[0]!.state = 'stale_visible'
  })
  expect(await refresh()).toMatchObject({
    shown: [{ isPermissionDenied: true, price: 0 }, { source: 'history_fallback' }],
    hasHistoryFallback: true,
  })
})

// The rate limit dictates its own delay and stops the smaller fallback batches before they are
// sent, hence one request. A server error has the default cooldown and lets the further attempts
// through.
test.each([
  { name: 'a rate limit', failure: () => failWith(429, { 'Retry-After': '25' }), cooldownMs: 25_000, requests: 1 },
  { name: 'a server error', failure: () => failWith(500), cooldownMs: 10_000, requests: 3 },
])('after $name nothing is asked for the cooldown, and an old price is given up at last', async (fault) => {
  const { refresh, intercept, requestsTo } = openWatchlist('600519.SH')
  const [before] = (await refresh()).shown
  vi.advanceTimersByTime(6000)
  intercept(fault.failure)
  expect(await refresh()).toMatchObject({ shown: [before], suggestedRefreshMs: fault.cooldownMs })
  vi.advanceTimersByTime(8000)
  expect(await refresh()).toMatchObject({ shown: [before], suggestedRefreshMs: fault.cooldownMs - 8000 })
  expect(requestsTo(DATA_ROUTES.quotes)).toHaveLength(1 + fault.requests)

  // The price is now 314 seconds old. In an open market this row may reuse one for the larger of 3
  // × 90 seconds and 5 minutes, so 300 seconds.
  vi.advanceTimersByTime(300_000)
  expect((await refresh()).shown).toEqual([undefined])
  intercept()
  // The refresh just above failed too and began a new cooldown, which has to run out first.
  vi.advanceTimersByTime(fault.cooldownMs)
  expect(await refresh()).toMatchObject({ shown: [{ source: 'http' }], suggestedRefreshMs: null })
})

test('a sign-out during a read does not make the next account wait', async () => {
  const { refresh, answerQuotes, intercept } = openWatchlist('BTC/USDT')
  // The failure arrives after the sign-out, yet its cooldown belongs to the user noted when the
  // refresh began. The change to another user clears it.
  answerQuotes(() => (clearInMemoryCredentials(), failWith(401)))
  expect((await refresh()).shown).toEqual([undefined])
  intercept()
  adoptCredentials('bob', 'bob')
  expect(await refresh()).toMatchObject({ shown: [{ source: 'http' }], suggestedRefreshMs: null })
})

test('an abort ends the refresh at once', async () => {
  const { refresh, answerQuotes } = openWatchlist('BTC/USDT')
  const controller = new AbortController()
  // An abort has to reject, whereas other read failures are turned into a cooldown and leave the
  // refresh to resolve.
  answerQuotes(() => (controller.abort(), NEVER))
  await expect(refresh(controller.signal)).rejects.toThrow('The operation was aborted.')
})
