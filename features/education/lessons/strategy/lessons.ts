/*
 * Lists the five strategy lessons as read-only rows, each with its own id, difficulty and drawing,
 * while category and action come from one shared object.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  StrategyCardN11Diagram,
  StrategyCardN16Diagram,
  StrategyMaCrossDiagram,
  StrategyMetricsCardDiagram,
  StrategyScriptCardDiagram,
} from './diagrams.tsx'

/**
 * The const assertion keeps both values as literal types instead of widening them to string.
 */
const shared = { category: 'strategy', tryAction: 'open-script-editor' } as const

export const STRATEGY_LESSONS: readonly LessonRow[] = [
  { id: 'strategy-script', difficulty: 'easy', Diagram: StrategyScriptCardDiagram, ...shared },
  { id: 'strategy-signal', difficulty: 'easy', Diagram: StrategyMaCrossDiagram, ...shared },
  { id: 'strategy-rules', difficulty: 'medium', Diagram: StrategyCardN11Diagram, ...shared },
  { id: 'strategy-results', difficulty: 'medium', Diagram: StrategyMetricsCardDiagram, ...shared },
  { id: 'strategy-luck', difficulty: 'hard', Diagram: StrategyCardN16Diagram, ...shared },
]
