/*
 * Ties six lessons on groups of candles to their drawings and detectors, so that a pattern is
 * explained by one and found in candles by the other. Nothing runs while the table is built.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  detectAbandonedBaby,
  detectShrinkingReversal,
  detectSoldiersCrows,
  detectStars,
  detectThreeInside,
  detectThreeMethods,
} from './detectors.ts'
import {
  AbandonedBabyDiagram,
  ShrinkingReversalDiagram,
  SoldiersCrowsDiagram,
  StarDiagram,
  ThreeInsideDiagram,
  ThreeMethodsDiagram,
} from './diagrams.tsx'

/**
 * Kept under this name so that the rows can use the shorthand property. The single-candle lessons
 * have the same value and so share the category.
 */
const category = 'candlestick'

/**
 * Each row has both a drawing and a detector; a pattern added here needs a label for each
 * direction its detector reports.
 */
export const CANDLESTICK_TRIPLE_LESSONS: readonly LessonRow[] = [
  { id: 'stars', category, difficulty: 'easy', Diagram: StarDiagram, detect: detectStars },
  { id: 'soldiers-crows', category, difficulty: 'easy', Diagram: SoldiersCrowsDiagram, detect: detectSoldiersCrows },
  { id: 'three-inside', category, difficulty: 'medium', Diagram: ThreeInsideDiagram, detect: detectThreeInside },
  { id: 'three-methods', category, difficulty: 'hard', Diagram: ThreeMethodsDiagram, detect: detectThreeMethods },
  { id: 'abandoned-baby', category, difficulty: 'hard', Diagram: AbandonedBabyDiagram, detect: detectAbandonedBaby },
  {
    id: 'shrinking-reversal',
    category,
    difficulty: 'hard',
    Diagram: ShrinkingReversalDiagram,
    detect: detectShrinkingReversal,
  },
]
