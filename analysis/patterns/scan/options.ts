// The numbers that all families share. `findStructures.test.ts` measures what a change to any options file does.
import type { PatternScale } from '#packages/core/analysis/patterns.ts'

export type PerScale<Value> = Record<PatternScale, Value>

export const SCAN = {
  /** Nothing is reported from fewer bars, since the ATR needs most of them. */
  minBars: 16,
  defaultLookback: 300,
  /** Bars before the lookback that are scanned too, so that a structure that reaches into it is whole. */
  warmUpBars: 200,
  atrPeriod: 14,
  /** The ATR is at least this share of the close, so that a dead market shows no structures made of single ticks. */
  atrFloor: 0.002,
  volumeAverageBars: 20,
  /** The least swing between two pivots, in ATRs. Each threshold is one pass. */
  pivotThresholds: { small: [1.8, 2.4], medium: [3], large: [4.5, 6] } satisfies PerScale<number[]>,
  /** A pullback of this share of the threshold makes a pivot provisional. */
  provisionalFraction: 0.7,
  /** A close must pass a line by this many reference ranges to be a breakout. */
  breakoutBuffer: 0.6,
  /** A structure is at least this share of its price tall. */
  minRelativeHeight: 0.005,
  /** Shares of a structure's height: how far other bars may pass a pivot, and how far it may stand out from them. */
  maxPivotOverrun: 0.1,
  maxPivotIsolation: 0.45,
  /** Two structures compete when they share this much of the shorter one or, if they may nest, of the longer one. */
  competingOverlap: 0.5,
  competingOverlapOfLonger: 0.45,
}
