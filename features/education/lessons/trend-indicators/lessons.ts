/*
 * Lists the eight trend indicator lessons as read-only rows. Each names its id, difficulty and
 * drawing, and the spread of one shared object adds the category and the action.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  AdxStrengthDiagram,
  AtrStopDiagram,
  BollingerSqueezeDiagram,
  DmiCrossDiagram,
  IchimokuCloudDiagram,
  MaCrossDiagram,
  MacdCrossDiagram,
  ParabolicSarDiagram,
} from './diagrams.tsx'

const shared = { category: 'trendIndicators', tryAction: 'indicator:open-picker' } as const

/**
 * The spread comes last, so its fields win: a category or tryAction written into a row before it
 * would be overwritten.
 */
export const TREND_INDICATOR_LESSONS: readonly LessonRow[] = [
  { id: 'ma-cross', difficulty: 'easy', Diagram: MaCrossDiagram, ...shared },
  { id: 'macd-cross', difficulty: 'medium', Diagram: MacdCrossDiagram, ...shared },
  { id: 'bollinger-squeeze', difficulty: 'medium', Diagram: BollingerSqueezeDiagram, ...shared },
  { id: 'parabolic-sar', difficulty: 'easy', Diagram: ParabolicSarDiagram, ...shared },
  { id: 'adx-strength', difficulty: 'medium', Diagram: AdxStrengthDiagram, ...shared },
  { id: 'dmi-cross', difficulty: 'medium', Diagram: DmiCrossDiagram, ...shared },
  { id: 'ichimoku-cloud', difficulty: 'hard', Diagram: IchimokuCloudDiagram, ...shared },
  { id: 'atr-stop', difficulty: 'medium', Diagram: AtrStopDiagram, ...shared },
]
