import { useCallback, useMemo, useSyncExternalStore } from 'react'
import { shallow } from 'zustand/shallow'
import type { KeyedSymbol } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { quoteKeyOf, subscribeToQuotes, useQuotesStore, type QuotedSymbol } from './quotesStore.ts'

/** The stored quote of one instrument. Quotes of other instruments cost the component nothing. */
export function useQuote(symbol: QuotedSymbol): Quote | null {
  const key = quoteKeyOf(symbol)
  const subscribe = useCallback((listener: () => void) => subscribeToQuotes([key], listener), [key])
  return useSyncExternalStore(subscribe, () => quoteUnder(key) ?? null)
}

/** The stored quotes of a list, by qualified code. The same object is returned until one of them changes. */
export function useQuotes(instruments: readonly KeyedSymbol[]): Record<string, Quote> {
  // Compared as a text, so that a caller may build its list anew in every render.
  const listText = JSON.stringify(
    instruments.map((instrument) => [toQualifiedCode(instrument), quoteKeyOf(instrument)]),
  )
  const { subscribe, read } = useMemo(() => watchList(JSON.parse(listText) as [string, string][]), [listText])
  return useSyncExternalStore(subscribe, read)
}

function watchList(rows: [code: string, key: string][]) {
  const keys = rows.map(([, key]) => key)
  let shown: Record<string, Quote> = {}
  return {
    subscribe: (listener: () => void) => subscribeToQuotes(keys, listener),
    read: () => {
      const current: Record<string, Quote> = {}
      for (const [code, key] of rows) {
        const quote = quoteUnder(key)
        if (quote) current[code] = quote
      }
      if (!shallow(current, shown)) shown = current
      return shown
    },
  }
}

function quoteUnder(key: string): Quote | undefined {
  return useQuotesStore.getState().quotesBySymbol.get(key)
}
