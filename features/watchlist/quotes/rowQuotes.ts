// What a row shows as its quote: the polled one, or that of the quotes store while it is newer. The two are joined when
// they are read, so a price that ticks costs nothing unless its row is on the screen.
import { useMemo } from 'react'
import { create } from 'zustand'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import { useQuote } from '#market-data/quotes/useQuote.ts'
import {
  displayQuoteOf,
  isReusableQuote,
  type WatchlistQuote,
  type WatchlistQuotes,
} from '#market-data/quotes/watchlist/WatchlistQuote.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isNewerQuote } from '#packages/core/quotes/isNewerQuote.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

export type QuoteFigures = Pick<WatchlistQuote, 'price' | 'changePercent'>

/** The quotes of the last poll. */
export const watchlistRowQuoteStore = create<{ byKey: Readonly<WatchlistQuotes> }>(() => ({ byKey: {} }))

onStartFresh(() => publishWatchlistRowQuotes({}))

export function publishWatchlistRowQuotes(byKey: WatchlistQuotes): void {
  watchlistRowQuoteStore.setState({ byKey })
}

/** A visitor who is signed out gets none: nothing renews the quotes that the last user has left in the store. */
export function useWatchlistRowQuote(stock: StockInfo): WatchlistQuote | null {
  const key = canonicalSymbolKey(stock)
  const polled = watchlistRowQuoteStore((state) => state.byKey[key])
  const stored = useQuote(stock)
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  return useMemo(() => (isSignedIn && overlay(stock, polled, stored)) || null, [isSignedIn, stock, polled, stored])
}

/** The quotes that the rows would show at this moment. */
export function readRowQuotes(stocks: readonly StockInfo[]): WatchlistQuotes {
  const { byKey } = watchlistRowQuoteStore.getState()
  const quotes: WatchlistQuotes = {}
  for (const stock of stocks) {
    const key = canonicalSymbolKey(stock)
    const quote = overlay(stock, byKey[key], selectQuote(stock))
    if (quote) quotes[key] = quote
  }
  return quotes
}

/** Whether live prices stand beside last closes. */
export function hasMixedQuoteSources(quotes: Readonly<WatchlistQuotes>, isWanted = (_key: string) => true): boolean {
  const wanted = Object.entries(quotes).filter(([key]) => isWanted(key))
  return new Set(wanted.map(([, { source }]) => source === 'history_fallback')).size > 1
}

/** Returns the same map when nothing is missing that the fallback has. */
export function fillMissingQuotes(
  quotes: Readonly<Record<string, QuoteFigures>>,
  stocks: readonly StockInfo[],
  fallback: Readonly<Record<string, QuoteFigures>>,
): Readonly<Record<string, QuoteFigures>> {
  const added = stocks.map(canonicalSymbolKey).flatMap((key) => {
    const { price = NaN, changePercent = null } = (!quotes[key] && fallback[key]) || {}
    return Number.isFinite(price) || Number.isFinite(changePercent) ? [[key, { price, changePercent }] as const] : []
  })
  return added.length === 0 ? quotes : { ...quotes, ...Object.fromEntries(added) }
}

function overlay(
  stock: StockInfo,
  polled: WatchlistQuote | undefined,
  stored: Quote | null,
): WatchlistQuote | undefined {
  if (!stored || polled?.isPermissionDenied) return polled
  if (polled) {
    const { eventTime: timestamp, quality, receivedAt } = polled
    return isNewerQuote({ timestamp, quality, receivedAt }, stored) ? displayQuoteOf(stock, stored, polled) : polled
  }
  // The store may still hold a quote from long ago, which the poll has rightly left out.
  const quote = displayQuoteOf(stock, stored)
  return isReusableQuote(stock, quote) ? quote : undefined
}
