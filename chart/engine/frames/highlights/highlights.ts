/**
 * The data behind the marks drawn at bars: bars are given by index, and the direction picks an
 * arrow above, an arrow below or a diamond.
 */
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
