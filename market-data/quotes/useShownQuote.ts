import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { selectQuote } from './quotesStore.ts'
import { useQuote } from './useQuote.ts'

/**
 * The quote that a screen may tell. A replay of the instrument hides it, since the present price would give away how the
 * replay ends. Prices of other instruments cost the component nothing.
 */
export function useShownQuote(stock: StockInfo | null): Quote | null {
  const quote = useQuote(stock)
  const isHidden = useAppStore((state) => isReplayed(state, stock))
  return isHidden ? null : quote
}

/** The same for a row of a ranking, which comes with its price. */
export function useShownRow<Row extends { last: number | null; changePct: number | null }>(
  stock: StockInfo | null,
  row: Row,
): Row {
  const isHidden = useAppStore((state) => isReplayed(state, stock))
  return isHidden ? { ...row, last: null, changePct: null } : row
}

/** The same for code that looks once. */
export function shownQuoteOf(stock: StockInfo): Quote | null {
  return isReplayed(useAppStore.getState(), stock) ? null : selectQuote(stock)
}
