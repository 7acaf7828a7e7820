import { useEffect, useState } from 'react'
import { shallow } from 'zustand/shallow'
import { percentSign } from '#app/i18n/numbers/percent.ts'
import { quoteStaleness } from '#features/watchlist/quotes/quoteStaleness.ts'
import {
  fillMissingQuotes,
  hasMixedQuoteSources,
  readRowQuotes,
  watchlistRowQuoteStore,
  type QuoteFigures,
} from '#features/watchlist/quotes/rowQuotes.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import type { WatchlistQuote } from '#market-data/quotes/watchlist/WatchlistQuote.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'

/** Counting at every tick would read all rows for each one that changed, and make a filtered list restless. */
const SAMPLE_INTERVAL_MS = 2000

export type BreadthSide = 'up' | 'down'

interface Breadth {
  /** The keys are `canonicalSymbolKey` values. A row without a change has no entry. */
  sides: Readonly<Record<string, BreadthSide | 'flat'>>
  hasHistoryFallbackQuotes: boolean
}

const NO_BREADTH: Breadth = { sides: {}, hasHistoryFallbackQuotes: false }

/** Tells which rows rise and which fall. The caller renders again only when one of them changes sides. */
export function useBreadth(stocks: readonly StockInfo[], enabled: boolean): Breadth {
  const [breadth, setBreadth] = useState(NO_BREADTH)

  useEffect(() => {
    if (!enabled) return
    let figures: Readonly<Record<string, QuoteFigures>> = {}
    let shown: Breadth | undefined
    function sample(): void {
      const quotes = readRowQuotes(stocks)
      const workspace = useAppStore.getState()
      for (const stock of stocks) {
        const key = canonicalSymbolKey(stock)
        // The change of a stale quote is that of another day, and a replay hides today's.
        const isHidden = (quote: WatchlistQuote) => quoteStaleness(stock, quote) || isReplayed(workspace, stock)
        if (quotes[key] && isHidden(quotes[key])) quotes[key] = { ...quotes[key], changePercent: null }
      }
      // A row keeps its side through an outage, or a filtered list would empty itself.
      figures = fillMissingQuotes(quotes, stocks, figures)
      const next = { sides: sidesOf(figures), hasHistoryFallbackQuotes: hasMixedQuoteSources(quotes) }
      if (shown?.hasHistoryFallbackQuotes === next.hasHistoryFallbackQuotes && shallow(shown.sides, next.sides)) return
      setBreadth((shown = next))
    }
    return releaseAll(watchlistRowQuoteStore.subscribe(sample), startVisibilityAwarePoll(sample, SAMPLE_INTERVAL_MS))
  }, [stocks, enabled])

  return enabled ? breadth : NO_BREADTH
}

export function sidesOf(figures: Readonly<Record<string, Pick<QuoteFigures, 'changePercent'>>>): Breadth['sides'] {
  const sides: Record<string, BreadthSide | 'flat'> = {}
  for (const [key, { changePercent }] of Object.entries(figures)) {
    const sign = percentSign(changePercent)
    if (changePercent !== null) sides[key] = sign === 0 ? 'flat' : sign > 0 ? 'up' : 'down'
  }
  return sides
}
