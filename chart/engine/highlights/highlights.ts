import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'

export type PatternDirection = 'bullish' | 'bearish' | 'neutral'

export interface PatternHighlightRange {
  start: number
  /** Inclusive. */
  end: number
  color: string
  name?: string
  type?: string
  /** By this the range selection knows its own highlight. */
  previewId?: number
}

export interface PatternArrowMarker {
  index: number
  direction: PatternDirection
  color?: string
}

export interface PatternCircleHighlight {
  index: number
  color: string
}

export interface PatternGuideLabel {
  index: number
  text: string
  subText?: string
  color: string
}

/** `top` is the bar's upper end on the screen, which on an inverted scale is its low. */
export interface BarPlace {
  x: number
  top: number
  bottom: number
}

/** Returns where a bar stands on the screen, or undefined when it is not visible. */
export function placeBar(viewport: ReadonlyViewport, index: number): BarPlace | undefined {
  const { candles, start, end } = viewport.getVisibleRange()
  if (!(Number.isInteger(index) && index >= start && index <= end)) return undefined
  const highY = viewport.priceToY(candles.high[index]!)
  const lowY = viewport.priceToY(candles.low[index]!)
  return { x: viewport.indexToX(index), top: Math.min(highY, lowY), bottom: Math.max(highY, lowY) }
}
