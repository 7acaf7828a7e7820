/*
 * Pairs the drawings of two-candle patterns with the detectors that find them in real candles. The
 * gap-up row has a drawing but no `detect`, so the field is optional and users of these rows must
 * allow for that.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  detectCounterattack,
  detectDarkCloudPiercing,
  detectEngulfing,
  detectHarami,
  detectTweezers,
} from './detectors.ts'
import {
  CounterattackDiagram,
  DarkCloudCoverDiagram,
  EngulfingDiagram,
  GapUpDiagram,
  HaramiDiagram,
  TweezerBottomDiagram,
} from './diagrams.tsx'

const category = 'candlestick'

/**
 * A detector may find more than its drawing shows: the one for dark clouds also reports piercing,
 * and the one for tweezers matches highs as well as lows.
 */
export const CANDLESTICK_DOUBLE_LESSONS: readonly LessonRow[] = [
  { id: 'engulfing', category, difficulty: 'easy', Diagram: EngulfingDiagram, detect: detectEngulfing },
  {
    id: 'dark-cloud-cover',
    category,
    difficulty: 'medium',
    Diagram: DarkCloudCoverDiagram,
    detect: detectDarkCloudPiercing,
  },
  { id: 'tweezers', category, difficulty: 'easy', Diagram: TweezerBottomDiagram, detect: detectTweezers },
  { id: 'harami', category, difficulty: 'medium', Diagram: HaramiDiagram, detect: detectHarami },
  { id: 'gap-up', category, difficulty: 'easy', Diagram: GapUpDiagram },
  { id: 'counterattack', category, difficulty: 'hard', Diagram: CounterattackDiagram, detect: detectCounterattack },
]
