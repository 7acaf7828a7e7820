// What the pattern engine finds. Every time is the open time of a bar.
import type { CandleContext, CandlePatternId, CandleSignalState, PatternId, PatternState } from './patternVocabulary.ts'

/** The scales, from the lowest rank to the highest. */
export const PATTERN_SCALES = ['small', 'medium', 'large'] as const

export type PatternScale = (typeof PATTERN_SCALES)[number]
export type PatternDirection = 'bullish' | 'bearish' | 'neutral'

export interface PatternPoint {
  t: number
  p: number
}

interface PatternPivot extends PatternPoint {
  /** Such as "top1", "neck" or "head". The role "base" marks where the move into the structure began. */
  role: string
}

export interface PatternLine {
  role: 'neckline' | 'upper' | 'lower' | 'pole' | 'arc'
  from: PatternPoint
  to: PatternPoint
}

export interface PatternLevels {
  breakout: number
  target: number
  invalidation: number
}

export interface PatternStructure {
  id: string
  pattern: PatternId
  /** A neutral structure takes the direction of its breakout. */
  direction: PatternDirection
  scale: PatternScale
  state: PatternState
  /** The quality runs from 0 to 1. */
  quality: number
  pivots: PatternPivot[]
  lines: PatternLine[]
  levels: PatternLevels
  startT: number
  endT: number
  /** The first bar with which the structure could be known. */
  detectedAt: number
  confirmedAt?: number
  /** Present in the final states: "target_hit", "invalidated" and "expired". */
  resolvedAt?: number
  /** The volume of the breakout bar over the average before it. */
  breakoutVolumeRatio?: number
}

export interface CandleSignal {
  id: string
  pattern: CandlePatternId
  direction: 'bullish' | 'bearish'
  /** The signal's one to three bars. */
  bars: number[]
  state: CandleSignalState
  context: CandleContext
  /** These two are 0 until it has happened. */
  confirmedAt: number
  resolvedAt: number
  /** The index of its last bar among the bars that were given. */
  endIndex: number
}

export interface PatternScanResult {
  /** The last bar that was looked at. */
  asOf: number
  structures: PatternStructure[]
  candles: CandleSignal[]
}

/** What a chart shows of a scan. */
export interface PatternOverlay {
  structures: readonly PatternStructure[]
  candles: readonly CandleSignal[]
  /** The id of the selected structure or signal. */
  selectedId: string | null
}
