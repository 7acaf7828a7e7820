export type AnnotationKind = 'marker' | 'label' | 'range' | 'hline' | 'badge' | 'priceband'

/** A short remark of an analysis on the price pane. Its kind decides which of the anchors it needs. */
export interface AnalysisAnnotation {
  id: string
  kind: AnnotationKind
  /** These three are bar indexes. */
  position?: number
  startPosition?: number
  endPosition?: number
  price?: number
  /** "warn", "bearish" and "bullish" rank higher than any other. */
  signal?: string
  text: string
  /** Shown in the card of a hovered line or range. */
  detail?: string
  color: string
}

/** The agent's thesis, its two paths and the conflict between them. They outrank every other annotation. */
export const ANNOTATION_PINNED_IDS: ReadonlySet<string> = new Set([
  'ai-thesis',
  'ai-path-up',
  'ai-path-down',
  'ai-conflict',
])
