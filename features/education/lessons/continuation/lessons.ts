/*
 * Ties each continuation pattern to the drawing that explains it and the detector that searches
 * candles for it. The rows are plain data: they hold references to the component and the function,
 * and nothing is drawn or searched when the module loads.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  detectAscendingDescendingTriangle,
  detectChannel,
  detectCupHandle,
  detectFlag,
  detectRectangle,
  detectSymmetricalTriangle,
  detectWedge,
} from './detectors.ts'
import {
  AscendingTriangleDiagram,
  ChannelsDiagram,
  CupHandleDiagram,
  FlagsDiagram,
  RectangleDiagram,
  SymmetricalTriangleDiagram,
  WedgesDiagram,
} from './diagrams.tsx'

const category = 'continuation'

/**
 * The ids serve as lookup keys, for instance in the detector tests, so they must stay unique, and
 * renaming one breaks such lookups.
 */
export const CONTINUATION_LESSONS: readonly LessonRow[] = [
  {
    id: 'ascending-triangle',
    category,
    difficulty: 'easy',
    Diagram: AscendingTriangleDiagram,
    detect: detectAscendingDescendingTriangle,
  },
  {
    id: 'symmetrical-triangle',
    category,
    difficulty: 'medium',
    Diagram: SymmetricalTriangleDiagram,
    detect: detectSymmetricalTriangle,
  },
  { id: 'flags', category, difficulty: 'medium', Diagram: FlagsDiagram, detect: detectFlag },
  { id: 'wedges', category, difficulty: 'hard', Diagram: WedgesDiagram, detect: detectWedge },
  { id: 'rectangle', category, difficulty: 'easy', Diagram: RectangleDiagram, detect: detectRectangle },
  { id: 'cup-handle', category, difficulty: 'hard', Diagram: CupHandleDiagram, detect: detectCupHandle },
  { id: 'channels', category, difficulty: 'easy', Diagram: ChannelsDiagram, detect: detectChannel },
]
