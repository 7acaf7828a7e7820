import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { DowLevel } from './dowTheoryParams.ts'

export type DowTrend = 'up' | 'down' | 'choppy'
export type DowSwingLabel = 'HH' | 'LH' | 'HL' | 'LL'
type DowVolumeStatus = 'confirm' | 'diverge' | 'neutral'

export interface DowTheoryContext {
  refIndexSymbol?: string
  /** Those that begin after the last analysed bar are ignored, so that a replay does not know the future. */
  refIndexCandles?: BarColumns
  /** True when the reference index could not be loaded. */
  refIndexUnavailable?: boolean
}

export interface DowPoint {
  idx: number
  time: number
  price: number
}

export interface DowSwingPoint extends DowPoint {
  label: DowSwingLabel
  level: DowLevel
  fxIdx: number
  /** True for a swing at the right edge, which later bars may still undo. */
  provisional?: boolean
}

export interface DowTrendSegment {
  level: DowLevel
  direction: DowTrend
  startIdx: number
  endIdx: number
  startTime: number
  endTime: number
  startPrice: number
  endPrice: number
  /** A fraction: 0.08 is 8 %. */
  priceChangePct: number
  durationBars: number
  swingPoints: DowSwingPoint[]
}

export interface DowTrendLine {
  level: DowLevel
  direction: 'ascending' | 'descending'
  p1: DowPoint
  p2: DowPoint
  extendToIdx: number
  isActive: boolean
  brokenAt?: DowPoint
}

interface DowReversal {
  kind: 'bearish' | 'bullish'
  status: 'confirmed' | 'pending'
  level: 'primary'
}

export interface DowPattern123 extends DowReversal {
  /** The break of the trend line. */
  point1: DowPoint
  /** The retest that fails to reach the old extreme. */
  point2: DowPoint
  /** The swing that confirms the reversal. */
  point3?: DowPoint
}

export interface DowPattern2B extends DowReversal {
  falseBreakoutIdx: number
  falseBreakoutTime: number
  falseBreakoutPrice: number
  priorExtremePrice: number
  confirmIdx?: number
  confirmTime?: number
  confirmPrice?: number
}

export interface DowVolumeConfirmation {
  idx: number
  status: DowVolumeStatus
  volumeRatio: number
}

export interface DowIndexConfirmation {
  refIndexSymbol: string
  targetTrend: DowTrend
  refTrend: DowTrend
  status: 'confirmed' | 'diverge' | 'neutral' | 'unavailable'
  correlationCoef: number
}

export interface DowStage {
  stage: 'accumulation' | 'participation' | 'excess'
  confidence: number
}

export interface DowCurrentState {
  primaryTrend: DowTrend
  secondaryTrend: DowTrend
  minorTrend: DowTrend
  volumeConfirmation: DowVolumeStatus
  trendDurationBars: number
}

export interface DowTheoryResult {
  /** At most one for each bar, of the highest level that has a swing there. */
  swingPoints: DowSwingPoint[]
  primarySegments: DowTrendSegment[]
  secondarySegments: DowTrendSegment[]
  minorSegments: DowTrendSegment[]
  trendLines: DowTrendLine[]
  patterns123: DowPattern123[]
  patterns2b: DowPattern2B[]
  volumeConfirmations: DowVolumeConfirmation[]
  indexConfirmation?: DowIndexConfirmation
  /** One for each primary segment. */
  primaryStages?: DowStage[]
  /** Present when the cap on bars, and not the user's window, limited the analysis. */
  analysisWindowClamped?: true
  currentState: DowCurrentState
  lastComputedAt: number
}

export function dowLineValueAt({ p1, p2 }: Pick<DowTrendLine, 'p1' | 'p2'>, index: number): number {
  return p1.price + ((p2.price - p1.price) / (p2.idx - p1.idx)) * (index - p1.idx)
}
