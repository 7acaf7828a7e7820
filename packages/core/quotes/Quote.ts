import type { InstrumentId } from '#packages/core/instruments/StockInfo.ts'

export type QuoteQuality = 'complete' | 'partial' | 'unspecified' | 'warming' | 'stale' | 'rejected'

/** The latest price of one instrument. Times are epoch milliseconds; null is a figure that the source does not give. */
export interface Quote {
  instrumentId?: InstrumentId
  /** The `symbolCodeKey` of the instrument. */
  symbol: string
  price: number
  open: number | null
  high: number | null
  low: number | null
  /** The previous close that `change` was measured against. */
  preClose: number | null
  previousSettlement: number | null
  change: number | null
  changePercent: number | null
  volume: number | null
  turnover: number | null
  bid: number | null
  ask: number | null
  source?: string
  transport: 'stream' | 'snapshot'
  revision?: number
  quality?: QuoteQuality
  receivedAt: number
  /** 0 or absent when unknown. */
  timestamp?: number
  state?: string
  reason?: string
  retryAfterMs?: number
  /** True for a quote derived from a streamed bar. Only its `price` is up to date. */
  priceOnly?: boolean
  /** On a stored `priceOnly` quote: the time of the full quote that its other figures come from. */
  fullQuoteTimestamp?: number
}
