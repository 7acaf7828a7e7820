/*
 * Lists the lessons on patterns that end a trend, each tying an id to a drawing and to the
 * detector that looks for the pattern in candles.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  detectDiamond,
  detectDoubleTop,
  detectHeadShouldersTop,
  detectIslandReversal,
  detectRoundingTurn,
  detectTripleTop,
  detectVBottom,
} from './detectors.ts'
import {
  DiamondTopDiagram,
  DoubleTopDiagram,
  HeadShouldersTopDiagram,
  IslandReversalDiagram,
  RoundingTopDiagram,
  TripleTopDiagram,
  VReversalDiagram,
} from './diagrams.tsx'

const category = 'reversal'

/**
 * A drawing shows one direction, but some detectors find both: detectRoundingTurn also reports
 * bottoms, and detectIslandReversal islands below the prices around them. The other detectors keep
 * to the direction that is drawn or, for the diamond, ignore it.
 */
export const REVERSAL_LESSONS: readonly LessonRow[] = [
  {
    id: 'head-shoulders',
    category,
    difficulty: 'medium',
    Diagram: HeadShouldersTopDiagram,
    detect: detectHeadShouldersTop,
  },
  { id: 'double-top', category, difficulty: 'easy', Diagram: DoubleTopDiagram, detect: detectDoubleTop },
  { id: 'triple-top', category, difficulty: 'medium', Diagram: TripleTopDiagram, detect: detectTripleTop },
  { id: 'rounding', category, difficulty: 'medium', Diagram: RoundingTopDiagram, detect: detectRoundingTurn },
  { id: 'v-reversal', category, difficulty: 'easy', Diagram: VReversalDiagram, detect: detectVBottom },
  { id: 'island', category, difficulty: 'hard', Diagram: IslandReversalDiagram, detect: detectIslandReversal },
  { id: 'diamond', category, difficulty: 'hard', Diagram: DiamondTopDiagram, detect: detectDiamond },
]
