// Nothing renews the quotes that the last user has left in the store, so a visitor who is signed out gets none.
import { useShallow } from 'zustand/react/shallow'
import { useQuotes } from '#market-data/quotes/useQuote.ts'
import { useShownQuote } from '#market-data/quotes/useShownQuote.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import type { HeldInstrument } from './heldInstruments.ts'
import { pricedRowOf, type HoldingViewRow } from './holdingValues.ts'
import type { RawCloses } from './useRawCloses.ts'

/** The quote that may price a holding. */
export function useHoldingQuote(stock: StockInfo): Quote | null {
  const quote = useShownQuote(stock)
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  return isSignedIn ? quote : null
}

export function useHeldRow(held: HeldInstrument, nowMs: number, closes: RawCloses | undefined): HoldingViewRow {
  return pricedRowOf(held, useHoldingQuote(held.stock), nowMs, closes)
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
