import { summarizeBarRange } from '#chart/engine/legend/readouts/barReadouts.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { changeBasisPrice } from '#packages/core/quotes/quoteChange.ts'
import { priceOrNull, type IntradayPlotBar } from './intraDayUtils.ts'

/** The prices of one day. What is not known is absent. */
export type HeaderOhlc = Partial<Record<'open' | 'high' | 'low' | 'close' | 'preClose', number>>

/** A mainland future has its previous settlement in place of the close, so that its change is that of every other list. */
export function quoteToHeaderOhlc(quote: Quote): HeaderOhlc {
  const { open, high, low, price, previousSettlement } = quote
  const known = (value: number | null) => priceOrNull(value) ?? undefined
  const preClose = changeBasisPrice(quote, quote.preClose, previousSettlement)
  return { open: known(open), high: known(high), low: known(low), close: known(price), preClose: known(preClose) }
}

/** The quote goes first, and the minutes of its day fill in what it lacks. */
export function mergeHeaderOhlc(minutes: readonly IntradayPlotBar[], quoted: HeaderOhlc): HeaderOhlc {
  const day = summarizeBarRange(minutes)
  const close = quoted.close ?? day?.close
  if (close === undefined) return quoted
  return {
    open: quoted.open ?? day?.open,
    high: Math.max(quoted.high ?? day?.high ?? close, close),
    low: Math.min(quoted.low ?? day?.low ?? close, close),
    close,
    preClose: quoted.preClose,
  }
}
