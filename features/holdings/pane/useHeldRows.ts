// Nothing renews the quotes that the last user has left in the store, so a visitor who is signed out gets none.
import { useShallow } from 'zustand/react/shallow'
import { useQuote, useQuotes } from '#market-data/quotes/useQuote.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import type { HeldInstrument } from './heldInstruments.ts'
import { pricedRowOf, type HoldingViewRow } from './holdingValues.ts'
import type { RawCloses } from './useRawCloses.ts'

/** The quote that may price an instrument. A replay of it hides its price. Other prices cost the component nothing. */
export function useShownQuote(stock: StockInfo): Quote | null {
  const quote = useQuote(stock)
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const isHidden = useAppStore((state) => isReplayed(state, stock))
  return isSignedIn && !isHidden ? quote : null
}

export function useHeldRow(held: HeldInstrument, nowMs: number, closes: RawCloses | undefined): HoldingViewRow {
  return pricedRowOf(held, useShownQuote(held.stock), nowMs, closes)
}

/** The same for many holdings, for their totals. */
export function useHeldRows(
  held: readonly HeldInstrument[],
  nowMs: number,
  closes: ReadonlyMap<string, RawCloses>,
): HoldingViewRow[] {
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const quotes = useQuotes(held.map(({ stock }) => stock))
  const areHidden = useAppStore(useShallow((state) => held.map(({ stock }) => isReplayed(state, stock))))
  return held.map((own, index) => {
    const quote = isSignedIn && !areHidden[index] ? (quotes[toQualifiedCode(own.stock)] ?? null) : null
    return pricedRowOf(own, quote, nowMs, closes.get(own.holding.id))
  })
}
