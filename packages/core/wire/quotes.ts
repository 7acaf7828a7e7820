/*
 * The shapes of quotes and of the replies that carry them. The state lists are values as well as
 * the source of the types, so that `parseQuotes.ts` can check against the same words.
 */
import type { Readiness } from './bars.ts'

export const QUOTE_STATES = ['ready', 'stale_visible', 'unavailable'] as const
export const QUOTE_BATCH_STATES = ['ready', 'warming', 'unavailable'] as const

export const MAX_QUOTES_PER_REQUEST = 500

/** Readers refuse a quote that has any other key. */
export interface QuoteV3 {
  instrumentId: string
  state: (typeof QUOTE_STATES)[number]
  asOfMs: number
  /**
   * Must not be null while `state` is "ready".
   */
  last: number | null
  open: number | null
  high: number | null
  low: number | null
  previousClose: number | null
  /**
   * May be absent or null, whereas the prices above must be present.
   */
  previousSettlement?: number | null
  /**
   * Never negative in a parsed quote; the same holds for `turnover` and `openInterest`.
   */
  volume: number | null
  turnover: number | null
  openInterest?: number | null
  /**
   * Always 1 in a quote rebuilt from a streamed snapshot.
   */
  revision: number
}

/** Readers refuse a reply that has any other key. */
export interface QuoteSnapshotResponseV3 {
  schemaVersion: 1
  apiVersion: 'v3'
  state: (typeof QUOTE_BATCH_STATES)[number]
  readiness: Readiness
  asOfMs: number
  requestedCount: number
  returnedCount: number
  quotes: QuoteV3[]
  deniedInstrumentIds?: string[]
  rejectedInstrumentIds?: string[]
}

export interface MarketQuoteSnapshot {
  market: string
  asOfMs: number
  universeCount: number
  updatedCount: number
  quoteCount: number
  quotes: QuoteV3[]
}
