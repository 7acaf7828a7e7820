// The instrument that the market tab is about. Everything inside the tab takes it from here, so that all of it tells of
// one instrument, whichever chart that is on.
import { createContext, use, useEffect, useState } from 'react'
import { fetchInstrumentBindings } from '#market-data/instruments/resolveInstrument.ts'
import { hasInfowayBinding } from '#market-data/instruments/sources/resolveMarketDataSource.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { normalizeProviderBindings } from '#packages/core/instruments/readStockDetails.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'

const RETRY_MS = 30_000

export const MarketInstrumentContext = createContext<StockInfo | null>(null)

export function useMarketInstrument(): StockInfo {
  const instrument = use(MarketInstrumentContext)
  if (!instrument) throw new Error('Only the panels of the market tab have its instrument.')
  return instrument
}

/**
 * Adds what the catalogue knows to a record. One from the watchlist or the address lacks its providers, by which the
 * panels are chosen. Until the catalogue has answered, `isLookedUp` is false.
 */
export function useCompleteInstrument(
  stock: StockInfo,
  isAsked: boolean,
): { instrument: StockInfo; isLookedUp: boolean } {
  const [answer, setAnswer] = useState<{ instrument: StockInfo; isFound: boolean }>()
  // The main chart's record is replaced once it is resolved. The panels keep theirs, so they load nothing anew.
  const current = answer && isSameInstrument(answer.instrument, stock) ? answer : undefined
  const isFound = current?.isFound === true
  const key = canonicalSymbolKey(stock)
  useEffect(() => {
    if (!isAsked || isFound) return undefined
    const lookup = new AbortController()
    const ask = async () => {
      const row = await fetchInstrumentBindings(stock, lookup.signal)
      if (lookup.signal.aborted) return
      setAnswer({ instrument: row ? withCatalogDetails(stock, row) : stock, isFound: row !== null })
    }
    void ask()
    return releaseAll(startVisibilityAwarePoll(ask, RETRY_MS), () => lookup.abort())
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- another record of the same instrument asks for nothing new
  }, [isAsked, isFound, key])
  return { instrument: current?.instrument ?? stock, isLookedUp: current !== undefined }
}

/** Whether the research source knows by which rules an instrument trades. It does for coins, which it doesn't quote. */
export function hasTradingRules(stock: StockInfo): boolean {
  return hasInfowayBinding(stock) || stock.type === 'crypto'
}

function withCatalogDetails(stock: StockInfo, row: CatalogInstrument): StockInfo {
  const { instrumentId, priceTick: tickSize, lotSize, currency, providerBindings } = row
  return {
    ...stock,
    instrumentId,
    tickSize,
    lotSize,
    currency,
    providerBindings: normalizeProviderBindings(providerBindings),
  }
}
