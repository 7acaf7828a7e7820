// One refresh of a watchlist. The rows that the stream does not keep fresh are read over HTTP, what was read goes into
// the quotes store, and each row then shows the store's quote, so that no list disagrees with another.
import { clearMarketSnapshotFailures, retryDelayOf } from '#market-data/facade/marketSnapshotCache.ts'
import {
  fetchQuoteSnapshotsWithMeta,
  QUOTE_FAILURE_COOLDOWN_MS,
  QUOTES_KEY_PREFIX,
  type QuoteSnapshotResult,
} from '#market-data/facade/quoteSnapshots.ts'
import { MarketInstrumentResolutionError } from '#market-data/instruments/resolveInstrument.ts'
import { ingestQuotes, selectQuote, toSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import type { DeniedInstrument } from '#market-data/quotes/reads/fetchSecurityQuotes.ts'
import { isLeftToStream, storedQuoteOf } from '#market-data/quotes/reads/refreshQuotesInBatches.ts'
import { isHttpQuotable } from '#market-data/quotes/reads/Security.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { throwIfAborted, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import {
  deniedPlaceholder,
  displayQuoteOf,
  eventTimeOf,
  isFreshStreamQuote,
  isReusableQuote,
  type StreamCoverage,
  type WatchlistQuote,
  type WatchlistQuotes,
} from './WatchlistQuote.ts'

interface WatchlistRefreshContext extends StreamCoverage {
  watchlist: readonly StockInfo[]
  signal?: AbortSignal
}

interface WatchlistRefresh {
  quotes: WatchlistQuotes
  hasHistoryFallback: boolean
  /** The longest cooldown that is running. The next refresh should wait at least this long. */
  suggestedRefreshMs: number | null
}

interface Row {
  key: string
  stock: StockInfo
  /** What this refresh has read for the row. */
  read?: Quote | 'denied'
}

const log = createLogger('WatchlistQuotes')

let pageCooldownEndsAt = 0
const rowCooldownEnds = new Map<string, number>()
/** Whose failures the cooldowns are. Somebody who signs in need not wait for those of a signed-out page. */
let cooldownUserId: string | null = null

onStartFresh(endCooldowns)

/** Rejects only when the signal aborts. After a failed read the rows keep the quotes that are still of use. */
export async function fetchWatchlistQuotes(context: WatchlistRefreshContext): Promise<WatchlistRefresh> {
  if (context.watchlist.length === 0) return { quotes: {}, hasHistoryFallback: false, suggestedRefreshMs: null }
  if (cooldownUserId !== currentUserId()) endCooldowns()
  const rows: Row[] = context.watchlist.map((stock) => ({ key: canonicalSymbolKey(stock), stock }))
  const due = rows.filter((row) => cooldownOf(row) <= 0 && !isServedByStream(row, context) && isHttpQuotable(row.stock))
  if (due.length > 0) await readRows(due, context.signal)

  const quotes: WatchlistQuotes = {}
  let hasHistoryFallback = false
  let longestCooldownMs = 0
  for (const row of rows) {
    const quote = quoteToShow(row, context)
    if (quote) quotes[row.key] = quote
    hasHistoryFallback ||= quote?.source === 'history_fallback'
    longestCooldownMs = Math.max(longestCooldownMs, cooldownOf(row))
  }
  return { quotes, hasHistoryFallback, suggestedRefreshMs: longestCooldownMs || null }
}

/** Returns the keys of the rows that one of the refusals names. */
export function deniedQuoteKeys(rows: readonly StockInfo[], denied: readonly Partial<DeniedInstrument>[]): Set<string> {
  const names = new Set(
    denied.flatMap(({ instrumentId, displaySymbol }) => [instrumentId, displaySymbol].map(upperText)),
  )
  names.delete('')
  if (names.size === 0) return new Set()
  const isDenied = (row: StockInfo) =>
    [row.instrumentId, row.displaySymbol, canonicalSymbolKey(row), row.code, `${row.code}.${row.market}`].some((name) =>
      names.has(upperText(name)),
    )
  return new Set(rows.filter(isDenied).map(canonicalSymbolKey))
}

async function readRows(rows: Row[], signal: AbortSignal | undefined): Promise<void> {
  const stocks = rows.map(({ stock }) => stock)
  let answer: QuoteSnapshotResult
  try {
    throwIfAborted(signal)
    answer = await unlessAborted(fetchQuoteSnapshotsWithMeta(stocks), signal)
  } catch (error) {
    throwIfAborted(signal)
    coolDown(rows, error)
    return
  }

  const deniedKeys = deniedQuoteKeys(stocks, answer.permissionDenied)
  const incoming: Quote[] = []
  for (const row of rows) {
    const { key, stock } = row
    const item = answer.quotes[key]
    rowCooldownEnds.delete(key)
    if (deniedKeys.has(key)) row.read = 'denied'
    else if (item) {
      row.read = toSnapshotQuote(
        stock,
        item,
        item.stale || item.source === 'daily_fallback' ? 'history_fallback' : 'http',
      )
      if (!isLeftToStream(stock, storedQuoteOf(stock, row.read))) incoming.push(row.read)
    }
  }
  ingestQuotes(incoming)
}

function quoteToShow(row: Row, context: StreamCoverage): WatchlistQuote | undefined {
  const { key, stock, read } = row
  const previous = context.previousQuotes[key]
  if (read && !isServedByStream(row, context)) {
    return read === 'denied'
      ? deniedPlaceholder(Date.now())
      : displayQuoteOf(stock, storedQuoteOf(stock, read) ?? read, previous)
  }
  const stored = selectQuote(stock)
  const newest = stored && (!previous || isAhead(stored, previous)) ? displayQuoteOf(stock, stored, previous) : previous
  return newest && isReusableQuote(stock, newest) ? newest : undefined
}

/** A row keeps its very record unless the store has something newer, so that it is not drawn again for nothing. */
function isAhead(stored: Quote, shown: WatchlistQuote): boolean {
  const leadMs = (stored.timestamp || stored.receivedAt) - eventTimeOf(shown) || stored.receivedAt - shown.receivedAt
  return leadMs > 0 || (leadMs === 0 && stored.price !== shown.price && !shown.isPermissionDenied)
}

function isServedByStream({ key, stock }: Row, context: StreamCoverage): boolean {
  if (context.previousQuotes[key]?.source !== 'ws') return false
  return isFreshStreamQuote(key, { ...context, stock, marketOpen: getMarketSessionStatus(stock).open })
}

function coolDown(rows: Row[], failure: unknown): void {
  log.warn('fetch quotes failed:', failure)
  const endsAt = Date.now() + (retryDelayOf(failure) ?? QUOTE_FAILURE_COOLDOWN_MS)
  for (const { key } of rows) rowCooldownEnds.set(key, endsAt)
  // Rows that the catalogue does not know say nothing about the service, so other lists go on.
  if (!(failure instanceof MarketInstrumentResolutionError)) pageCooldownEndsAt = endsAt
}

function endCooldowns(): void {
  pageCooldownEndsAt = 0
  rowCooldownEnds.clear()
  clearMarketSnapshotFailures(QUOTES_KEY_PREFIX)
  cooldownUserId = currentUserId()
}

function cooldownOf({ key }: Row): number {
  const endsAt = Math.max(pageCooldownEndsAt, rowCooldownEnds.get(key) ?? 0)
  return endsAt && endsAt - Date.now()
}
