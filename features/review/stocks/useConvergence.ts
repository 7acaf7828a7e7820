/*
 * Loads the facts on the watched stocks and judges each stock by the user's rules. The day, market
 * and watch list come from the review's hooks, the indicators and threshold from the resonance
 * panel's store. All of these go into the loading key. The rules and the direction stay out of it,
 * so changing them only recomputes the metrics and results from the facts already at hand.
 */
import { useMemo } from 'react'
import { loadConvergeFacts, NO_CONVERGE_FACTS, type ConvergeFacts } from '#features/review/data/convergeFacts.ts'
import { useReviewData, type ReviewDataState } from '#features/review/data/useReviewData.ts'
import { useFiguresDate, useIsPastReview, useReviewDay, useReviewWorkflow } from '#features/review/window/reviewDay.ts'
import { resonanceConfigSignature } from '#packages/core/analysis/resonance.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { activeWatchItems, reviewSymbolKey } from '#packages/core/review/records/watchItems.ts'
import { reviewMarketProfile } from '#packages/core/review/reviewMarkets.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import {
  buildConvergeMetrics,
  evaluateConvergeFilter,
  type ConvergeFilterResult,
  type ConvergeMetrics,
} from './converge.ts'

export interface Convergence {
  facts: ConvergeFacts
  /** One for each watched stock, in their order. */
  metrics: ConvergeMetrics[]
  /**
   * Gives undefined for a stock that has no metrics, such as one that isn't watched.
   */
  metricsOf: (symbol: string) => ConvergeMetrics | undefined
  resultOf: (symbol: string) => ConvergeFilterResult
  isLoading: boolean
  dataState: ReviewDataState
}

/** How the stocks that the day watches stand by the user's rules. Of a past day, nothing is loaded. */
export function useConvergence(): Convergence {
  const { reviewMarket } = useReviewDay()
  const isPast = useIsPastReview()
  const tradeDate = useFiguresDate()
  const { watchItems, watchResonanceTimeframe: timeframe } = useReviewWorkflow()
  const { mountedIndicators, threshold } = ResonancePanelStore((state) => state.config)
  const { convergeRules: rules, resonanceDirection } = useReviewWorkspaceStore((review) => review.preferences)
  const items = useMemo(() => activeWatchItems(watchItems), [watchItems])
  // Sorted so that a mere reordering of the watch list leaves the key as it was. `map` has made a
  // new array, so `items` keeps its order.
  const symbols = items.map(({ symbol }) => reviewSymbolKey(symbol)).sort()
  const key = [reviewMarket, tradeDate, timeframe, resonanceConfigSignature(threshold, mountedIndicators), symbols]
  const { value, isLoading, dataState } = useReviewData(
    isPast || items.length === 0 ? null : `review:converge:${key.join(' ')}`,
    () => loadConvergeFacts({ items, market: reviewMarket, tradeDate, timeframe, mountedIndicators, threshold }),
    { series: `converge ${reviewMarket} ${tradeDate}` },
  )
  return useMemo(() => {
    const facts = value ?? NO_CONVERGE_FACTS
    const metrics = buildConvergeMetrics(items, facts, rules, resonanceDirection)
    // Both lookups put the symbol through `upperText`, so the symbols of the metrics have to be in
    // that form already.
    const bySymbol = new Map(metrics.map((own) => [own.symbol, own]))
    // The rules rest on a table of all stocks that only some markets have. They must not leave the others' unjudged.
    const hasFilter = reviewMarketProfile(reviewMarket).convergeSignals.includes('fundamental')
    const results = new Map(
      metrics.map(({ symbol }) => {
        // The facts are keyed by `reviewSymbolKey`, but the results by the symbol of the metrics.
        const stock = reviewSymbolKey(symbol)
        const own = evaluateConvergeFilter(
          symbol,
          facts.filterFacts.get(stock),
          facts.limitRows.get(stock),
          facts.limitLoaded,
          rules,
        )
        return [symbol, hasFilter ? own : 'match']
      }),
    )
    return {
      facts,
      metrics,
      metricsOf: (symbol: string) => bySymbol.get(upperText(symbol)),
      // A stock without a result is 'unknown' in every market, even where the watched ones all
      // count as 'match'.
      resultOf: (symbol: string) => results.get(upperText(symbol)) ?? 'unknown',
      isLoading,
      dataState,
    }
  }, [value, items, rules, resonanceDirection, reviewMarket, isLoading, dataState])
}
