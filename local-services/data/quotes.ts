/*
 * Turns the market's quotes into the replies for two requests: chosen instruments, and everything
 * listed on the mainland. Both go through the same conversion, one instrument at a time and in
 * turns. Each passes one nowMs to all its quotes, so a reply describes a single moment even if it
 * takes a while to compute.
 */
import type { Turns } from '#local-services/http/turns.ts'
import { statusOn, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { MarketQuoteSnapshot, QuoteSnapshotResponseV3, QuoteV3 } from '#packages/core/wire/quotes.ts'

/** What the mainland's stock exchanges list. Futures have other hours and another change basis. */
const MAINLAND_CLASSES = ['cn-stock', 'cn-etf', 'cn-index']

export function quoteOf(
  market: SimulatedMarket,
  { instrument, instrumentId }: { instrument: Instrument; instrumentId: string },
  nowMs: number,
): QuoteV3 {
  // The id in the reply is the one that was passed in, not the instrument's own, so callers can
  // match quotes to what they asked for.
  const quote = market.quote(instrument, nowMs)
  return {
    instrumentId,
    state: 'ready',
    asOfMs: quote.asOfMs,
    last: quote.last,
    open: quote.open,
    high: quote.high,
    low: quote.low,
    previousClose: quote.previousClose,
    volume: quote.volume,
    turnover: quote.turnover,
    revision: quote.revision,
    ...(instrument.futures && { previousSettlement: quote.previousSettlement, openInterest: quote.openInterest }),
  }
}

export async function answerQuotes(
  market: SimulatedMarket,
  instrumentIds: string[],
  nowMs: number,
  turns: Turns,
): Promise<QuoteSnapshotResponseV3> {
  const catalogue = market.catalogueAt(nowMs)
  const known: { instrument: Instrument; instrumentId: string }[] = []
  const rejectedInstrumentIds: string[] = []
  // An unknown id does not fail the request but is listed as rejected. An id asked for twice is
  // quoted twice, so returned and rejected together make up requestedCount.
  for (const instrumentId of instrumentIds) {
    const instrument = catalogue.find(instrumentId)
    if (instrument) known.push({ instrument, instrumentId })
    else rejectedInstrumentIds.push(instrumentId)
  }
  const quotes = await turns.map(known, (asked) => quoteOf(market, asked, nowMs))
  return {
    schemaVersion: 1,
    apiVersion: 'v3',
    state: 'ready',
    readiness: 'ready',
    asOfMs: nowMs,
    requestedCount: instrumentIds.length,
    returnedCount: quotes.length,
    quotes,
    rejectedInstrumentIds,
  }
}

export async function answerMainlandQuotes(
  market: SimulatedMarket,
  nowMs: number,
  turns: Turns,
): Promise<MarketQuoteSnapshot> {
  const { instruments, day } = market.catalogueAt(nowMs)
  // Only inactive instruments are left out. A suspended one keeps its quote here, while
  // quoteShares drops it.
  const listed = instruments.filter(
    (instrument) => MAINLAND_CLASSES.includes(instrument.assetClass) && statusOn(instrument, day) !== 'inactive',
  )
  const quotes = await turns.map(listed, (instrument) =>
    quoteOf(market, { instrument, instrumentId: instrument.instrumentId }, nowMs),
  )
  const count = quotes.length
  return { market: 'CN', asOfMs: nowMs, universeCount: count, updatedCount: count, quoteCount: count, quotes }
}
