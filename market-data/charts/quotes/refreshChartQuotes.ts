import { MarketInstrumentResolutionError, resolveInstrumentId } from '#market-data/instruments/resolveInstrument.ts'
import { toStreamQuote } from '#market-data/live/events/streamRecords.ts'
import { fetchQuoteSnapshotsV3 } from '#market-data/quotes/fetchQuoteSnapshotsV3.ts'
import { ingestQuotes } from '#market-data/quotes/quotesStore.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { throwIfAborted } from '#packages/core/lifetime/abort.ts'

/** Reads the instruments' quotes in one request and puts them into the quotes store, where a newer one stays. */
export async function refreshChartQuotes(symbols: readonly StockInfo[], signal: AbortSignal): Promise<void> {
  const codesById = new Map<string, string>()
  for (const symbol of symbols) {
    try {
      codesById.set(await resolveInstrumentId(symbol, signal), symbolCodeKey(symbol))
    } catch (error) {
      // One chart of an unknown instrument must not leave the others without quotes.
      if (!(error instanceof MarketInstrumentResolutionError)) throw error
    }
  }
  const { quotes } = await fetchQuoteSnapshotsV3([...codesById.keys()], signal)
  throwIfAborted(signal)
  const read = quotes.flatMap((item) => toStreamQuote(item, codesById.get(item.instrumentId)) ?? [])
  ingestQuotes(read.map((quote) => ({ ...quote, transport: 'snapshot', source: 'http' })))
}
