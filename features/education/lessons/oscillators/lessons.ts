/*
 * Lists the lessons on oscillators, each tying an id, under which its texts are found, to a
 * difficulty and a drawing.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  BandedOscillatorDiagram,
  CciBandsDiagram,
  KdjCrossDiagram,
  RocLineDiagram,
  WilliamsRangeDiagram,
} from './diagrams.tsx'

/**
 * The action serves both as the event and as the last part of its label's key. `as const` keeps
 * the two values from widening to string.
 */
const shared = { category: 'oscillators', tryAction: 'indicator:open-picker' } as const

export const OSCILLATOR_LESSONS: readonly LessonRow[] = [
  { id: 'rsi-bands', difficulty: 'easy', Diagram: BandedOscillatorDiagram, ...shared },
  { id: 'kdj-cross', difficulty: 'medium', Diagram: KdjCrossDiagram, ...shared },
  { id: 'cci-bands', difficulty: 'medium', Diagram: CciBandsDiagram, ...shared },
  { id: 'williams-range', difficulty: 'medium', Diagram: WilliamsRangeDiagram, ...shared },
  { id: 'rate-of-change', difficulty: 'easy', Diagram: RocLineDiagram, ...shared },
]
