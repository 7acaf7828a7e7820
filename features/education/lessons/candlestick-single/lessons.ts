/*
 * Lists the lessons about one candle as rows that join an id and a difficulty to a drawing, a
 * detector or both. The components and detectors are only referred to here, so building the table
 * neither draws nor detects anything.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import { detectDoji, detectLongCandles, detectMarubozu, detectSpinningTop } from './detectors.ts'
import {
  CandleAnatomyDiagram,
  DojiFamilyDiagram,
  HammerDiagram,
  InvertedHammerDiagram,
  MarubozuDiagram,
  SpinningTopDiagram,
} from './diagrams.tsx'

const category = 'candlestick'

/**
 * Diagram and detect can each be absent: 'hammer' has no detector and 'long-candles' has no
 * drawing.
 */
export const CANDLESTICK_SINGLE_LESSONS: readonly LessonRow[] = [
  { id: 'candle-anatomy', category, difficulty: 'easy', Diagram: CandleAnatomyDiagram },
  { id: 'long-candles', category, difficulty: 'easy', detect: detectLongCandles },
  { id: 'hammer', category, difficulty: 'easy', Diagram: HammerDiagram },
  { id: 'inverted-hammer', category, difficulty: 'easy', Diagram: InvertedHammerDiagram },
  { id: 'doji', category, difficulty: 'easy', Diagram: DojiFamilyDiagram, detect: detectDoji },
  { id: 'spinning-top', category, difficulty: 'easy', Diagram: SpinningTopDiagram, detect: detectSpinningTop },
  { id: 'marubozu', category, difficulty: 'easy', Diagram: MarubozuDiagram, detect: detectMarubozu },
]
