import { useQuote, useQuotes } from '#market-data/quotes/useQuote.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { pricedRowOf, type HeldInstrument } from './heldInstruments.ts'
import type { HoldingViewRow } from './liveHoldingQuote.ts'
import type { RawCloses } from './useRawCloses.ts'

// Nothing renews the quotes that the last user has left in the store, so a visitor who is signed out gets none.

/** A holding at its live price, which a replay of its instrument hides. Other prices cost the component nothing. */
export function useHeldRow(held: HeldInstrument, nowMs: number, closes: RawCloses | undefined): HoldingViewRow {
  const quote = useQuote(held.stock)
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const isHidden = useAppStore((state) => isReplayed(state, held.stock))
  return pricedRowOf(held, isSignedIn && !isHidden ? quote : null, nowMs, closes)
}

/** Many holdings at their live prices, for their totals. */
export function useHeldRows(
  held: readonly HeldInstrument[],
  nowMs: number,
  closes: ReadonlyMap<string, RawCloses>,
): HoldingViewRow[] {
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const quotes = useQuotes(held.map(({ stock }) => stock))
  return held.map((own) => {
    const quote = isSignedIn ? (quotes[toQualifiedCode(own.stock)] ?? null) : null
    return pricedRowOf(own, quote, nowMs, closes.get(own.holding.id))
  })
}
