import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { derivedSlotsOf } from '#chart/engine/series/derived/derivedAxis.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'

export type PatternDirection = 'bullish' | 'bearish' | 'neutral'

export interface PatternHighlightRange {
  start: number
  /** The index of the last bar in the range. */
  end: number
  color: string
  name?: string
  type?: string
  /** Its name ends with a cross, and a press on the name calls the host's `onHighlightClose`. */
  isClosable?: boolean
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

/**
 * Returns where a bar stands on the screen, or undefined when it is not visible. On a chart type whose elements have
 * slots of their own, that is the first element that ends at the bar or after it.
 */
export function placeBar(context: PassContext, index: number): BarPlace | undefined {
  const { viewport } = context
  const slots = derivedSlotsOf(context)
  if (slots) {
    // A bar before the first element on screen may belong to one that is out of view.
    const slot = index >= slots[0]!.bar.sourceIndex ? slots.find(({ bar }) => bar.sourceIndex >= index) : undefined
    return slot && { x: slot.x, ...spanOf(viewport, slot.bar.high, slot.bar.low) }
  }
  const { candles, start, end } = viewport.getVisibleRange()
  if (!(Number.isInteger(index) && index >= start && index <= end)) return undefined
  return { x: viewport.indexToX(index), ...spanOf(viewport, candles.high[index]!, candles.low[index]!) }
}

function spanOf(viewport: ReadonlyViewport, high: number, low: number): Omit<BarPlace, 'x'> {
  const [highY, lowY] = [viewport.priceToY(high), viewport.priceToY(low)]
  return { top: Math.min(highY, lowY), bottom: Math.max(highY, lowY) }
}
