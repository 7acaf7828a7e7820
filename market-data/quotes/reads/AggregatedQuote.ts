import { changeBasesOf, qualityOfState } from '#market-data/live/events/streamRecords.ts'
import type { QuoteQuality } from '#packages/core/quotes/Quote.ts'
import { changeBasisPrice } from '#packages/core/quotes/quoteChange.ts'
import { lowerText, upperText } from '#packages/core/records/trimmedText.ts'
import type { QuoteV3 } from '#packages/core/wire/quotes.ts'
import { quoteKeyForSecurity, type Security } from './Security.ts'

export interface AggregatedQuote {
  instrumentId: string
  state: QuoteV3['state']
  reason: string
  retryAfterMs: number
  price: number
  open: number | null
  high: number | null
  low: number | null
  volume: number | null
  turnover: number | null
  openInterest: number | null
  preClose: number | null
  previousSettlement: number | null
  change: number | null
  changePercent: number | null
  bid: number | null
  ask: number | null
  time: number
  revision: number
  quality: QuoteQuality
  source: string
  stale: boolean
}

/** By identifier, by quote key, and by plain symbol where that is unambiguous. Read it with `pickQuoteForSecurity`. */
export type AggregatedQuotes = Record<string, AggregatedQuote>

const quotesByIdOf = new WeakMap<AggregatedQuotes, Map<string, AggregatedQuote>>()

/** Returns null without a price. A price of 0 is how feeds say "none": it would show as a fall of 100%. */
export function toQuoteFromSnapshotItem(item: QuoteV3): AggregatedQuote | null {
  const { instrumentId, state, last: price } = item
  if (!price) return null
  const { preClose, previousSettlement } = changeBasesOf(item)
  const basis = changeBasisPrice(item, preClose, previousSettlement)
  return {
    instrumentId,
    state,
    reason: '',
    retryAfterMs: 0,
    price,
    open: item.open,
    high: item.high,
    low: item.low,
    volume: item.volume,
    turnover: item.turnover,
    openInterest: item.openInterest ?? null,
    preClose,
    previousSettlement,
    change: basis === null ? null : price - basis,
    changePercent: basis === null ? null : ((price - basis) / basis) * 100,
    bid: null,
    ask: null,
    time: item.asOfMs,
    revision: item.revision,
    quality: qualityOfState(state),
    source: 'rt',
    stale: state !== 'ready',
  }
}

/** A security with an identifier is never matched by its symbol, which another instrument may share. */
export function pickQuoteForSecurity(quotes: AggregatedQuotes, security: Security): AggregatedQuote | null {
  const { instrumentId } = security
  if (instrumentId) return quotes[instrumentId] ?? indexById(quotes).get(lowerText(instrumentId)) ?? null
  return quotes[quoteKeyForSecurity(security)] ?? quotes[upperText(security.symbol)] ?? null
}

/** Built once for each answer, so that a list with many rows without a quote does not search it for each of them. */
function indexById(quotes: AggregatedQuotes): Map<string, AggregatedQuote> {
  let index = quotesByIdOf.get(quotes)
  if (!index) {
    index = new Map(Object.values(quotes).map((quote) => [lowerText(quote.instrumentId), quote]))
    quotesByIdOf.set(quotes, index)
  }
  return index
}
