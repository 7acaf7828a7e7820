/*
 * Lists the lessons on volume indicators, each joined to its drawing.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import { ObvDivergenceDiagram, VolumeRatioDiagram, VwapBandDiagram } from './diagrams.tsx'

/**
 * Spread into each row; the const assertion keeps the literal types instead of widening them to
 * string.
 */
const shared = { category: 'volumeIndicators', tryAction: 'indicator:open-picker' } as const

export const VOLUME_INDICATOR_LESSONS: readonly LessonRow[] = [
  { id: 'volume-ratio', difficulty: 'easy', Diagram: VolumeRatioDiagram, ...shared },
  { id: 'obv-divergence', difficulty: 'medium', Diagram: ObvDivergenceDiagram, ...shared },
  { id: 'vwap-band', difficulty: 'medium', Diagram: VwapBandDiagram, ...shared },
]
