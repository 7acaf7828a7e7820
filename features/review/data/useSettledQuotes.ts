import { useEffect, useState } from 'react'
import { create } from 'zustand'
import { useStableValue } from '#app/kit/useStableValue.ts'
import { fetchSettledQuotes, type SettledQuote } from '#market-data/end-of-day/fetchSettledQuotes.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { compactTradeDate } from '#packages/core/markets/zones/tradeDates.ts'

export type SettledQuotes = Readonly<Record<string, SettledQuote>>

const NO_QUOTES: SettledQuotes = {}

/** What the page knows already, by date and qualified code, so that a reopened screen shows it at once. */
const useKnownQuotes = create<Record<string, SettledQuotes>>(() => ({}))
onStartFresh(() => useKnownQuotes.setState({}, true))

/** The final prices of a trading day. A stock that didn't trade on it has none. */
export function useSettledQuotes(stocks: readonly StockInfo[], tradeDate: string): SettledQuotes {
  const wanted = useStableValue(stocks, `${tradeDate} ${stocks.map(toQualifiedCode).join()}`)
  const [attempt, setAttempt] = useState(0)
  useEffect(() => {
    const known = useKnownQuotes.getState()[tradeDate] ?? NO_QUOTES
    const missing = wanted.filter((stock) => !known[toQualifiedCode(stock)])
    if (missing.length === 0) return undefined
    const stop = new AbortController()
    let retry: ReturnType<typeof setTimeout> | undefined
    fetchSettledQuotes(missing, { settledTradeDate: tradeDate, signal: stop.signal }).then(
      (found) => keepQuotes(tradeDate, found),
      (error: unknown) => {
        if (!isAbortError(error)) retry = setTimeout(() => setAttempt((count) => count + 1), MINUTE_MS)
      },
    )
    return () => {
      stop.abort()
      clearTimeout(retry)
    }
  }, [wanted, tradeDate, attempt])
  return useKnownQuotes((quotes) => quotes[tradeDate]) ?? NO_QUOTES
}

function keepQuotes(tradeDate: string, found: ReadonlyMap<string, SettledQuote>): void {
  const day = compactTradeDate(tradeDate)
  const ofDay = [...found].filter(([, quote]) => quote.tradeDateKey === day)
  useKnownQuotes.setState((quotes) => ({
    [tradeDate]: { ...quotes[tradeDate], ...Object.fromEntries(ofDay) },
  }))
}
