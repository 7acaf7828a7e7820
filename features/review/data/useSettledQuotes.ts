import { useEffect, useState } from 'react'
import { create } from 'zustand'
import { useStableValue } from '#app/kit/useStableValue.ts'
import { fetchSettledQuotes, type SettledQuote } from '#market-data/end-of-day/fetchSettledQuotes.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { compactTradeDate } from '#packages/core/markets/zones/tradeDates.ts'

export type SettledQuotes = Readonly<Record<string, SettledQuote>>

/** A price that could not be read is not asked for sooner. */
const RETRY_MS = 30 * SECOND_MS
const NO_QUOTES: SettledQuotes = {}

/** What the page knows already, by date and qualified code, so that a reopened screen shows it at once. */
const useKnownQuotes = create<Record<string, SettledQuotes>>(() => ({}))
storeStartsFresh(useKnownQuotes)

/**
 * The final prices of a trading day. What didn't trade on it, such as a suspended share, keeps the close before it, with a
 * change of 0. A price that can't be read is asked for again.
 */
export function useSettledQuotes(stocks: readonly StockInfo[], tradeDate: string): SettledQuotes {
  const wanted = useStableValue(stocks, `${tradeDate} ${stocks.map(toQualifiedCode).join()}`)
  const [attempt, setAttempt] = useState(0)
  useEffect(() => {
    const known = useKnownQuotes.getState()[tradeDate] ?? NO_QUOTES
    // The close of an earlier day may have been taken before that of the day itself was there.
    const day = compactTradeDate(tradeDate)
    const missing = wanted.filter((stock) => known[toQualifiedCode(stock)]?.tradeDateKey !== day)
    if (missing.length === 0) return undefined
    const stop = new AbortController()
    let retry: ReturnType<typeof setTimeout> | undefined
    const retryLater = () => (retry = setTimeout(() => setAttempt((count) => count + 1), RETRY_MS))
    const onQuote = (code: string, quote: SettledQuote) => keepQuote(tradeDate, code, quote)
    fetchSettledQuotes(missing, { settledTradeDate: tradeDate, signal: stop.signal, onQuote }).then(
      (found) => {
        if (stop.signal.aborted) return
        if (missing.some((stock) => !found.has(toQualifiedCode(stock)))) retryLater()
      },
      (error: unknown) => {
        if (!isAbortError(error)) retryLater()
      },
    )
    return () => {
      stop.abort()
      clearTimeout(retry)
    }
  }, [wanted, tradeDate, attempt])
  return useKnownQuotes((quotes) => quotes[tradeDate]) ?? NO_QUOTES
}

function keepQuote(tradeDate: string, code: string, quote: SettledQuote): void {
  const ofDay = quote.tradeDateKey === compactTradeDate(tradeDate) ? quote : { ...quote, changePercent: 0 }
  useKnownQuotes.setState((quotes) => ({ [tradeDate]: { ...quotes[tradeDate], [code]: ofDay } }))
}
