import type { Candle } from '#packages/core/bars/Candle.ts'

/** The end of the year 9999. A later time is in the wrong unit, such as nanoseconds, and no calendar can name it. */
const MAX_TIME_MS = Date.UTC(10_000, 0, 1)
/**
 * This is far above any real price, and small enough that spans, margins and pixel positions computed from it stay
 * finite.
 */
const MAX_PRICE = 1e30

/** Prices of zero and below are valid: spreads and some futures contracts have them. */
export function isValidCandle(bar: Candle | null | undefined): bar is Candle {
  return (
    !!bar &&
    isWithin(bar.time, MAX_TIME_MS) &&
    isValidPrice(bar.open) &&
    isValidPrice(bar.high) &&
    isValidPrice(bar.low) &&
    isValidPrice(bar.close)
  )
}

export function isValidPrice(price: number): boolean {
  return isWithin(price, MAX_PRICE)
}

/** Every bar passes this filter on its way into a chart, so drawing code never has to check one again. */
export function filterRenderableBars(bars: readonly Candle[]): Candle[] {
  return bars.filter(isValidCandle)
}

function isWithin(value: number, limit: number): boolean {
  return Number.isFinite(value) && Math.abs(value) < limit
}
