import { summarizeBarRange } from '#chart/engine/legend/readouts/barReadouts.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { priceOrNull, type IntradayPlotBar } from './intraDayUtils.ts'

/** The prices of one day. What is not known is absent. */
export type HeaderOhlc = Partial<Record<'open' | 'high' | 'low' | 'close' | 'preClose', number>>

export function quoteToHeaderOhlc({ open, high, low, price, preClose }: Quote): HeaderOhlc {
  const known = (value: number | null) => priceOrNull(value) ?? undefined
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
