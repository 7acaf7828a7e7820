/*
 * Decides which annotations of a chart are drawn and how many are folded away. Each one gets a
 * score from its kind, age and signal, and the list is walked from the highest score down. An
 * annotation is placed if its kind has room and its estimated box lies within bounds and clear of
 * the boxes placed before it. The boxes serve only this choice and are returned with the visible
 * annotations.
 */
import { overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import {
  ANNOTATION_PINNED_IDS,
  type AnalysisAnnotation,
  type AnnotationKind,
} from '#packages/core/analysis/annotations.ts'

/** `cap` is how many of a kind may show at once. */
const KINDS: Record<AnnotationKind, { weight: number; cap: number }> = {
  badge: { weight: 90, cap: 1 },
  hline: { weight: 80, cap: 6 },
  marker: { weight: 74, cap: 8 },
  label: { weight: 64, cap: 10 },
  range: { weight: 64, cap: 3 },
  priceband: { weight: 64, cap: 3 },
}
const SIGNAL_WEIGHTS = new Map([
  ['warn', 95],
  ['bearish', 78],
  ['bullish', 72],
])
const OTHER_SIGNAL_WEIGHT = 55
/**
 * Unpinned scores run from 43 to 94, so the bonus lifts a pinned annotation above all of them.
 */
const PINNED_BONUS = 1000
/** How far, in CSS px, an annotation's box may reach below the plot. */
const BOTTOM_OVERHANG_PX = 40

/** The plot's edges and scales, in CSS px. */
interface AnnotationPlot {
  chartTop: number
  chartBottom: number
  chartRight: number
  viewportXForIndex(index: number): number
  viewportYForPrice(price: number): number
  lastIndex: number
}

interface AnnotationLayout {
  /** The annotations to draw, highest rank first. One that lacks the anchors of its kind has no footprint. */
  visible: { annotation: AnalysisAnnotation; footprint: Rect | undefined }[]
  foldedCount: number
}

/**
 * A bearish line without a position scores 0.5 * 80 + 0.3 * 100 + 0.2 * 78 = 85.6.
 */
export function scoreAnnotationPriority(annotation: AnalysisAnnotation, lastIndex: number): number {
  const { id, kind, signal = '', position, endPosition } = annotation
  // Without a position or an end, an annotation counts as being on the last bar. One beyond that
  // bar is no fresher than one on it.
  const barsBack = Math.max(0, lastIndex - (position ?? endPosition ?? lastIndex))
  // Age stops mattering at 34 bars back, where this reaches 0.
  const recency = Math.max(0, 100 - 3 * barsBack)
  const score = 0.5 * KINDS[kind].weight + 0.3 * recency + 0.2 * (SIGNAL_WEIGHTS.get(signal) ?? OTHER_SIGNAL_WEIGHT)
  return ANNOTATION_PINNED_IDS.has(id) ? score + PINNED_BONUS : score
}

/**
 * Chooses which annotations are shown: in order of rank, as long as their kind is under its cap and their box is free.
 * Lines and labels at a price may overlap, because they cannot be moved.
 */
export function layoutAnalysisAnnotations(
  options: AnnotationPlot & { annotations: readonly AnalysisAnnotation[] },
): AnnotationLayout {
  const { annotations, chartTop, chartBottom, lastIndex } = options
  // Unknown kinds must go before scoring, which looks up their weight. They still count as folded,
  // and equal scores keep the given order.
  const ranked = annotations
    .filter(({ kind }) => kind in KINDS)
    .map((annotation) => ({ annotation, score: scoreAnnotationPriority(annotation, lastIndex) }))
    .sort((a, b) => b.score - a.score)
  const counts = new Map<AnnotationKind, number>()
  const visible: AnnotationLayout['visible'] = []
  for (const { annotation } of ranked) {
    const count = counts.get(annotation.kind) ?? 0
    if (count >= KINDS[annotation.kind].cap) continue
    const footprint = footprintOf(annotation, options, counts.get('label') ?? 0)
    if (footprint) {
      // Written as a negation so that a NaN coordinate folds the annotation too.
      if (!(footprint.y >= chartTop && footprint.y + footprint.height <= chartBottom + BOTTOM_OVERHANG_PX)) continue
      const mayOverlap = annotation.kind === 'hline' || isAnchoredLabel(annotation)
      // A line or anchored label skips this test for itself, but its box still blocks lower-ranked
      // annotations.
      if (!mayOverlap && visible.some((other) => other.footprint && overlaps(footprint, other.footprint))) continue
    }
    // Counted only once placed, so a folded annotation uses up none of its kind's cap.
    counts.set(annotation.kind, count + 1)
    visible.push({ annotation, footprint })
  }
  return { visible, foldedCount: annotations.length - visible.length }
}

export function isAnchoredLabel({ kind, position, price }: AnalysisAnnotation): boolean {
  return kind === 'label' && position !== undefined && price !== undefined
}

function footprintOf(annotation: AnalysisAnnotation, plot: AnnotationPlot, labelsBefore: number): Rect | undefined {
  const { chartTop, chartBottom, chartRight } = plot
  const { id, kind, price, position, startPosition, endPosition } = annotation
  const x = position === undefined ? undefined : plot.viewportXForIndex(position)
  const y = price === undefined ? undefined : plot.viewportYForPrice(price)
  switch (kind) {
    case 'marker':
      return x === undefined ? undefined : { x: x + 4, y: chartTop + 28, width: 100, height: 20 }
    case 'label':
      // Labels without both anchors stack at the right, 22 px apart. Anchored labels placed
      // earlier also take up a step.
      if (x === undefined || y === undefined)
        return { x: chartRight - 140, y: chartTop + 40 + 22 * labelsBefore, width: 130, height: 20 }
      return ANNOTATION_PINNED_IDS.has(id)
        ? { x, y: y - 4, width: 8, height: 8 }
        : { x: x + 8, y: y - 26, width: 118, height: 24 }
    case 'badge':
      return { x: chartRight - 160, y: chartTop + 8, width: 150, height: 24 }
    case 'hline':
      return y === undefined ? undefined : { x: 0, y: y - 6, width: chartRight, height: 12 }
    case 'range': {
      if (startPosition === undefined || endPosition === undefined) return undefined
      // The ends may come in either order.
      const [a, b] = [plot.viewportXForIndex(startPosition), plot.viewportXForIndex(endPosition)]
      return { x: Math.min(a, b), y: chartTop + 10, width: Math.abs(b - a) + 6, height: chartBottom - chartTop - 20 }
    }
    case 'priceband':
      // Without a box, a price band is limited by its cap alone.
      return undefined
  }
}
