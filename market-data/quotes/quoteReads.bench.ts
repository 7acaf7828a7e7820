/*
 * Times two quote reads, from the text of a reply to finished data, against a bare `JSON.parse` of
 * the same text. `serve` puts prepared texts behind `fetch`, so no network time is counted. The
 * two comparisons run one after the other and share the replaced `fetch` and clock, so `serve`
 * must be called again before the second.
 */
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { QuoteV3 } from '#packages/core/wire/quotes.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { fetchWatchlistQuotes } from './watchlist/fetchWatchlistQuotes.ts'
import { buildCnQuoteOverlay } from './whole-market/marketWideQuotes.ts'

const stocks = Array.from({ length: 5000 }, (_, n): StockInfo => {
  const code = String(600_000 + n)
  return {
    code,
    displaySymbol: `${code}.SH`,
    name: code,
    market: 'SH',
    type: 'stock',
    instrumentId: `cn.stock.sse.${code}`,
  }
})

/**
 * The price climbs by a cent for each stock while the previous close stays at 10.01: stock 0 falls
 * from it to 10.00, stock 1 stands still, and stock 4999 reaches 59.99.
 */
const quotes = stocks.map(({ instrumentId }, n): QuoteV3 => {
  const price = (1000 + n) / 100
  const prices = { last: price, open: price, high: price, low: price, previousClose: 10.01 }
  return {
    instrumentId: instrumentId!,
    state: 'ready',
    asOfMs: Date.now(),
    ...prices,
    volume: 1_234_500,
    turnover: 98_765_432.1,
    revision: n,
  }
})

/** Answers the requests with these texts in turn. A real `Response` would add the cost of its stream. */
function serve(texts: string[]): void {
  let turn = 0
  const reply = {
    ok: true,
    status: 200,
    headers: new Headers(),
    // The turn moves on when a text is read and wraps at the end, so two texts come as first,
    // second, first again.
    text: () => Promise.resolve(texts[turn++ % texts.length]),
  }
  globalThis.fetch = () => Promise.resolve(reply as Response)
}

adoptCredentials('bench', 'bench')

const head = {
  schemaVersion: 1,
  apiVersion: 'v3',
  state: 'ready',
  readiness: 'ready',
  asOfMs: 1,
  requestedCount: 500,
  returnedCount: 500,
}
/**
 * Together the two replies cover stocks 0 to 999, which are just those of the watchlist below.
 */
const replies = [0, 500].map((start) => JSON.stringify({ ...head, quotes: quotes.slice(start, start + 500) }))
const context = {
  watchlist: stocks.slice(0, 1000),
  previousQuotes: {},
  wsPreferred: false,
  wsConnected: false,
  realtimeWatchlistKeySet: new Set<string>(),
}
let nowMs = Date.now()
Date.now = () => nowMs
serve(replies)
await compareSpeed({
  name: '1,000 quotes from reply text to watchlist rows, against JSON.parse',
  goal: 10,
  subject: async () => {
    // A tick later, so that no cache answers.
    nowMs += 3000
    const refresh = await fetchWatchlistQuotes(context)
    // A failed read does less work, and its time would pass for a good result.
    if (refresh.suggestedRefreshMs) throw new Error('The read failed')
    context.previousQuotes = refresh.quotes
  },
  baseline: () => replies.map((text): unknown => JSON.parse(text)),
})

const market = JSON.stringify({
  market: 'CN',
  asOfMs: 1,
  universeCount: 5000,
  updatedCount: 5000,
  quoteCount: 5000,
  quotes,
})
// The new `fetch` counts its turns from 0, and with a single text each request gets the whole
// market.
serve([market])
await compareSpeed({
  name: '5,000 quotes into the change overlay, against JSON.parse',
  goal: 6,
  subject: async () => {
    const { degradedReason } = await buildCnQuoteOverlay()
    if (degradedReason) throw new Error(degradedReason)
  },
  baseline: (): unknown => JSON.parse(market),
})
