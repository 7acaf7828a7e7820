/*
 * Lists the ChanLun lessons, each with its drawing. No row has a detector; instead all of them
 * carry the same action for trying things out.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  ChanLunFractalDiagram,
  ChanLunLevelNestingDiagram,
  ChanLunPivotZoneDiagram,
  ChanLunRisingStrokesDiagram,
  ChanLunStrokeSequenceDiagram,
  ChanLunTurnPointsDiagram,
} from './diagrams.tsx'

/**
 * `as const` keeps the texts as literal types, which spreading into typed rows may depend on.
 * Since it is spread last, it would win over a row's own value.
 */
const shared = { category: 'chanLun', tryAction: 'advanced-indicators:open-menu' } as const

export const CHAN_LUN_LESSONS: readonly LessonRow[] = [
  { id: 'chanlun-fractals', difficulty: 'easy', Diagram: ChanLunFractalDiagram, ...shared },
  { id: 'chanlun-strokes', difficulty: 'easy', Diagram: ChanLunStrokeSequenceDiagram, ...shared },
  { id: 'chanlun-rise', difficulty: 'easy', Diagram: ChanLunRisingStrokesDiagram, ...shared },
  { id: 'chanlun-pivot-zone', difficulty: 'medium', Diagram: ChanLunPivotZoneDiagram, ...shared },
  { id: 'chanlun-turns', difficulty: 'hard', Diagram: ChanLunTurnPointsDiagram, ...shared },
  { id: 'chanlun-levels', difficulty: 'hard', Diagram: ChanLunLevelNestingDiagram, ...shared },
]
