/*
 * Lists the five statistics lessons as read-only rows, each pairing an id and a difficulty with
 * the component that draws it. Only sigma-band carries a tryAction, so that field stands in its
 * own row.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  DistributionShapesDiagram,
  MeanReversionDiagram,
  NormalDistributionDiagram,
  SigmaBandDiagram,
  ZScoreDiagram,
} from './diagrams.tsx'

/**
 * Shared by all rows through shorthand, so the five cannot drift apart.
 */
const category = 'statistics'

export const STATISTICS_LESSONS: readonly LessonRow[] = [
  { id: 'normal-distribution', category, difficulty: 'medium', Diagram: NormalDistributionDiagram },
  {
    id: 'sigma-band',
    category,
    difficulty: 'easy',
    Diagram: SigmaBandDiagram,
    tryAction: 'indicator:open-picker',
  },
  { id: 'z-score', category, difficulty: 'medium', Diagram: ZScoreDiagram },
  { id: 'mean-reversion', category, difficulty: 'easy', Diagram: MeanReversionDiagram },
  { id: 'distribution-shapes', category, difficulty: 'hard', Diagram: DistributionShapesDiagram },
]
