import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'

export type PatternDirection = 'bullish' | 'bearish' | 'neutral'

export interface PatternHighlightRange {
  start: number
  /** The index of the last bar in the range. */
  end: number
  color: string
  name?: string
  type?: string
  /** The range selection recognises its own highlight by this id. */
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

/** A bar's position on the screen. `top` is its upper end, which on an inverted scale is its low. */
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
