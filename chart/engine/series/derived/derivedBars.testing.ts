import { makeCandle } from '#chart/engine/viewport/viewport.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'

export type BarPrices = number | readonly [open: number, high: number, low: number, close: number]

/** Daily bars; a single number is a bar that stood at that price. */
export function candlesAt(prices: readonly BarPrices[]): Candle[] {
  return prices.map((price, day) => {
    const [open, high, low, close] = typeof price === 'number' ? [price, price, price, price] : price
    return { ...makeCandle(day), open, high, low, close }
  })
}
