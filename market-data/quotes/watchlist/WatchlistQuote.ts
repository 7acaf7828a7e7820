// The quote that a watchlist row shows, and for how long it may go on showing it.
import { isSuspendedAt } from '#market-data/quotes/isSuspendedAt.ts'
import { streamFreshnessWindowMs } from '#market-data/quotes/streamFreshnessWindowMs.ts'
import { canonicalSymbolKey, symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { Quote, QuoteQuality } from '#packages/core/quotes/Quote.ts'
import { changeBasisPrice, usesSettlementBasis } from '#packages/core/quotes/quoteChange.ts'

/** For how long a quote may stand in for a missing one while the market is open, and while it is closed. */
const REUSE_AGE_MS = 5 * MINUTE_MS
const CLOSED_MARKET_AGE_MS = DAY_MS / 2

/** This only removes floating-point noise. At two decimals, no currency pair or small coin would ever change. */
const CHANGE_DECIMALS = 10

export interface WatchlistQuote {
  price: number
  preClose: number | null
  previousSettlement: number | null
  change: number | null
  changePercent: number | null
  time: number
  /** When the price was made, if the source says so. */
  eventTime?: number | undefined
  receivedAt: number
  quality?: QuoteQuality | undefined
  source: 'ws' | 'http' | 'history_fallback'
  isSuspended: boolean
  /** The account may not see this instrument. The record is a placeholder, and its price of 0 must not be shown. */
  isPermissionDenied?: boolean
}

/** The quotes, by `canonicalSymbolKey`. */
export type WatchlistQuotes = Record<string, WatchlistQuote>

export interface StreamCoverage {
  wsPreferred: boolean
  wsConnected: boolean
  /** The keys of the rows that are subscribed. */
  realtimeWatchlistKeySet: ReadonlySet<string>
  previousQuotes: Readonly<WatchlistQuotes>
}

type Change = Pick<WatchlistQuote, 'change' | 'changePercent'>

const NO_CHANGE: Change = { change: null, changePercent: null }

/** Holds each row under its `canonicalSymbolKey`, and under its `symbolCodeKey` unless another row shares that. */
export function indexWatchlistRows(rows: readonly StockInfo[]): Map<string, StockInfo> {
  const index = new Map(rows.map((row) => [canonicalSymbolKey(row), row]))
  const rowsByCode = new Map<string, StockInfo | null>()
  for (const row of index.values()) {
    const code = symbolCodeKey(row)
    rowsByCode.set(code, rowsByCode.has(code) ? null : row)
  }
  for (const [code, row] of rowsByCode) if (row) index.set(code, row)
  return index
}

/** Returns null when the quote belongs to none of the rows of `indexWatchlistRows`. */
export function toWatchlistQuote(
  rowsByKey: ReadonlyMap<string, StockInfo>,
  quote: Quote,
  previous?: WatchlistQuote,
): { stockKey: string; quote: WatchlistQuote } | null {
  const byId = rowsByKey.get(`instrument:${quote.instrumentId?.toLowerCase()}`)
  const row = byId ?? rowsByKey.get(symbolCodeKey(quote.symbol))
  // Two venues may list one symbol, and the quote of one is not the other's.
  if (!row || (!byId && row.instrumentId && quote.instrumentId)) return null
  return { stockKey: canonicalSymbolKey(row), quote: displayQuoteOf(row, quote, previous) }
}

export function displayQuoteOf(row: StockInfo, quote: Quote, previous?: WatchlistQuote): WatchlistQuote {
  const { price, source } = quote
  const time = quote.receivedAt || quote.timestamp || Date.now()
  const ownPreClose = positiveOr(quote.preClose ?? 0, 0)
  // All that a row inherits is its previous close.
  const earlier = !ownPreClose && previous && isReusableQuote(row, previous, time) ? previous : undefined
  const preClose = ownPreClose || earlier?.preClose || null
  const { change, changePercent } = deriveWatchlistChange(price, quote, earlier)
  return {
    price,
    preClose,
    previousSettlement: quote.previousSettlement,
    change: change === null ? null : roundTo(change, CHANGE_DECIMALS),
    changePercent: changePercent === null ? null : roundTo(changePercent, 2),
    time,
    eventTime: quote.timestamp || undefined,
    receivedAt: time,
    quality: quote.quality,
    source: source === 'http' || source === 'history_fallback' ? source : 'ws',
    isSuspended: isSuspendedAt(row, { ...quote, preClose }, time),
  }
}

export function deriveWatchlistChange(price: number, quote: Quote, previous?: WatchlistQuote): Change {
  const basis = changeBasisPrice(quote, quote.preClose, quote.previousSettlement)
  if (basis !== null) return changeAgainst(basis, price)
  if (usesSettlementBasis(quote)) return NO_CHANGE
  if (previous?.preClose && isWithin(REUSE_AGE_MS, previous.receivedAt, quote.receivedAt)) {
    return changeAgainst(previous.preClose, price)
  }
  const { change, changePercent } = quote
  return quote.quality === 'complete' && change !== null && changePercent !== null
    ? { change, changePercent }
    : NO_CHANGE
}

export function deniedPlaceholder(nowMs: number): WatchlistQuote {
  const figures = { price: 0, preClose: null, previousSettlement: null, ...NO_CHANGE }
  return { ...figures, time: nowMs, receivedAt: nowMs, source: 'http', isSuspended: false, isPermissionDenied: true }
}

/** Whether the stream keeps the row up to date, so that it needs no read. */
export function isFreshStreamQuote(
  stockKey: string,
  context: StreamCoverage & { stock?: StockInfo; marketOpen?: boolean; nowMs?: number },
): boolean {
  const { wsPreferred, wsConnected, realtimeWatchlistKeySet, stock, marketOpen, nowMs = Date.now() } = context
  const quote = context.previousQuotes[stockKey]
  if (marketOpen === false || !wsPreferred || !wsConnected || !realtimeWatchlistKeySet.has(stockKey)) return false
  if (quote?.source !== 'ws') return false
  const windowMs = streamFreshnessWindowMs(stock)
  return isWithin(windowMs, quote.receivedAt, nowMs) && isWithin(windowMs, eventTimeOf(quote), nowMs)
}

/** Whether a row that got nothing new may keep showing this quote. */
export function isReusableQuote(stock: StockInfo, quote: WatchlistQuote, nowMs = Date.now()): boolean {
  if (!getMarketSessionStatus(stock, nowMs).open) return isWithin(CLOSED_MARKET_AGE_MS, quote.receivedAt, nowMs)
  const ageMs = Math.max(3 * streamFreshnessWindowMs(stock), REUSE_AGE_MS)
  return isWithin(ageMs, quote.receivedAt, nowMs) && (quote.source !== 'ws' || nowMs - eventTimeOf(quote) < ageMs)
}

export function eventTimeOf(quote: WatchlistQuote): number {
  return quote.eventTime ?? quote.time
}

function isWithin(ageMs: number, timeMs: number, nowMs: number): boolean {
  return timeMs > 0 && timeMs <= nowMs && nowMs - timeMs < ageMs
}

function changeAgainst(basis: number, price: number): Change {
  return { change: price - basis, changePercent: ((price - basis) / basis) * 100 }
}
