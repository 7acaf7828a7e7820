import type { PatternId } from '#packages/core/analysis/patternVocabulary.ts'

export const TRENDLINES = {
  /** Any two highs and two lows make a pair of lines. It takes a fifth pivot to show that price respects them. */
  minPivots: 5,
  maxPivots: 8,
  minChannelPivots: 6,
  minSpanBars: 15,
  minGapBars: 2,
  /** Shares of the span: the longest gap between two pivots, and the least that each line's pivots cover. */
  maxGap: 0.45,
  minCoverage: 0.35,
  /** The limits for a pivot's distance from its line, and for a close's beyond it, in reference ranges. */
  maxResidual: 0.55,
  containment: 0.4,
  /** The limits of a slope, which is a line's rise over the whole span in heights of the band. */
  flat: 0.15,
  nearFlat: 0.22,
  rising: 0.25,
  symmetric: 0.14,
  channel: 0.5,
  /** How far the slopes of a channel may differ, as a share of the steeper. */
  parallelTolerance: 0.3,
  /** These have no apex that forces a decision, so they wait longer for their breakout. */
  patient: ['rectangle', 'ascending_channel', 'descending_channel'] as PatternId[],
}
