import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'

/** `top` is the bar's upper end on the screen, which on an inverted scale is its low. */
export interface BarPlace {
  x: number
  top: number
  bottom: number
}

/** None for a bar that does not show. */
export function placeBar(viewport: ReadonlyViewport, index: number): BarPlace | undefined {
  const { candles, start, end } = viewport.getVisibleRange()
  if (!(Number.isInteger(index) && index >= start && index <= end)) return undefined
  const highY = viewport.priceToY(candles.high[index]!)
  const lowY = viewport.priceToY(candles.low[index]!)
  return { x: viewport.indexToX(index), top: Math.min(highY, lowY), bottom: Math.max(highY, lowY) }
}
