// How stocks come into the day's review, and what the user decides about them there.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import {
  activeWatchItems,
  pickInstrumentIdentity,
  reviewSymbolKey,
  type WatchItem,
  type WatchItemInput,
  type WatchSource,
} from '#packages/core/review/records/watchItems.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { workflowOf } from '#features/review/window/reviewDay.ts'

/**
 * What a caller may add about where a stock came from. The default of `{}` below relies on each of
 * these being optional.
 */
export type WatchOrigin = Pick<
  WatchItemInput,
  'sourceId' | 'sourceLabel' | 'note' | 'newsEventId' | 'price' | 'changePercent'
>

export function watchStock(stock: StockInfo, source: WatchSource, origin: WatchOrigin = {}): void {
  useReviewWorkspaceStore.getState().upsertWatchItem(watchInputOf(stock, source, origin))
}

/**
 * Hands the whole list to the store in one call. No origin can be given here, so these items carry
 * only their source.
 */
export function watchStocks(stocks: readonly StockInfo[], source: WatchSource): void {
  useReviewWorkspaceStore.getState().upsertWatchItems(stocks.map((stock) => watchInputOf(stock, source)))
}

/** Which stocks are watched, by `reviewSymbolKey`. */
export function useWatchedKeys(): ReadonlySet<string> {
  const items = useReviewWorkspaceStore((review) => workflowOf(review).watchItems)
  return new Set(activeWatchItems(items).map(({ symbol }) => reviewSymbolKey(symbol)))
}

/** Stocks that the map doesn't name stay as they are. */
export function setWatchStages(stages: ReadonlyMap<string, WatchItem['stage']>): void {
  // Taken once, so that all items changed by this call bear the same time.
  const updatedAt = Date.now()
  useReviewWorkspaceStore.getState().updateWorkflow((workflow) => ({
    ...workflow,
    watchItems: workflow.watchItems.map((item) => {
      // The map has to be keyed by symbols in the form that `upperText` gives, or the lookup
      // misses and the item stays as it is.
      const stage = stages.get(upperText(item.symbol))
      // An item already at the wanted stage keeps its object and its `updatedAt`, so it doesn't
      // pass for newly edited.
      return stage && stage !== item.stage ? { ...item, stage, updatedAt } : item
    }),
  }))
}

/**
 * The qualified code comes after the identity, so it wins should both have a symbol.
 */
export function watchInputOf(stock: StockInfo, source: WatchSource, origin: WatchOrigin = {}): WatchItemInput {
  const { name, market, type } = stock
  const identity = pickInstrumentIdentity(stock)
  return { ...identity, symbol: toQualifiedCode(stock), name, market, type, source, ...origin }
}
