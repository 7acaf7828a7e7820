import type { Candle } from '#packages/core/bars/Candle.ts'

/** Feeds send 0 for "no trade yet". Below zero is a price. */
export function isQuotePrice(price: number | null | undefined): price is number {
  return Number.isFinite(price) && price !== 0
}

/** The bar after a quote of its period; none when the quote is stale or tells nothing new. A timestamp of 0 is unknown. */
export function barAfterQuote(bar: Candle, price: number, timestamp: number): Candle | undefined {
  const quotedAt = timestamp > 0 ? timestamp : bar._quoteTimestamp
  if (timestamp > 0 && timestamp < (bar._quoteTimestamp ?? 0)) return undefined
  const high = Math.max(bar.high, price)
  const low = Math.min(bar.low, price)
  if (price === bar.close && high === bar.high && low === bar.low && quotedAt === bar._quoteTimestamp) return undefined
  return { ...bar, close: price, high, low, _quoteTimestamp: quotedAt }
}

/** A tick only moves the close and widens the range. Anything else is a revision, which gaps and marks elsewhere may hang on. */
export function candleChangeNeedsFullRedraw(before: Candle, after: Candle): boolean {
  return after.open !== before.open || after.high < before.high || after.low > before.low
}
