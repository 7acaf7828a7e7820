// Sizes are in reference ranges (mean ATRs) unless they are called shares.
import type { PerScale } from '#analysis/patterns/scan/options.ts'

export const FLAGS = {
  pivotThreshold: 1.8,
  minPoleBars: 3,
  /** The longest pole. Its top must also be the highest price of this many bars. */
  poleLookback: 15,
  minPoleHeight: { small: 4, medium: 5.5, large: 7 } satisfies PerScale<number>,
  /** The least slope of the pole, per bar. */
  minPoleSlope: 0.55,
  /** Shares of the pole's height: a fall of the closes inside it, a wick at its ends, a bend, and the flag's depth. */
  maxPullback: 0.2,
  maxWick: 0.2,
  maxBend: 0.25,
  maxRetrace: 0.5,
  minFlagBars: 5,
  maxFlagBars: 20,
}

export const BOXES = {
  scales: {
    small: { minBars: 15, maxBars: 30, maxHeightATR: 1.55 },
    medium: { minBars: 30, maxBars: 60, maxHeightATR: 2.6 },
    large: { minBars: 60, maxBars: 120, maxHeightATR: 3.5 },
  } satisfies PerScale<object>,
  /** The bars before a box whose mean ATR is its reference. */
  atrLookback: 20,
  /** The mean ATR inside, over the reference. */
  maxContraction: 1,
  /** The limits of a box's height, as shares of the price. */
  minHeight: 0.003,
  maxHeight: 0.15,
  /** In heights: the move into the box, its drift from end to end, and how near to an edge a close touches it. */
  minPriorMove: 2,
  maxDrift: 0.3,
  touchBand: 0.28,
  minTouches: 3,
  /** The share of the box's length between the first and the last touch of an edge. */
  minTouchSpread: 0.45,
}

export const ROUNDINGS = {
  scales: {
    small: { minBars: 20, maxBars: 45, minDepthATR: 3.5 },
    medium: { minBars: 40, maxBars: 90, minDepthATR: 4.5 },
    large: { minBars: 80, maxBars: 180, minDepthATR: 6 },
  } satisfies PerScale<object>,
  /** Shares of the height: the fall that completes the arc, a single bar's step, and a close's distance from the arc. */
  endDepth: 0.8,
  maxStep: 0.35,
  maxResidual: 0.27,
  /** How far wicks may pass the rim and the crest, as a share of the height. */
  maxOverrun: 0.22,
  /** The longer side over the shorter: of the upper half, and of the whole. */
  maxUpperImbalance: 2.5,
  maxImbalance: 2.2,
  /** Where the arc's highest point may lie, from 0 at the rim to 1 at the end. */
  vertex: [0.38, 0.66],
  /** R-squared, and how much more of it earns full marks. */
  minFit: 0.85,
  fitScale: 0.12,
  /** This share of the closes must lie within the band under the crest. A pointed top has too few there. */
  minCrestShare: 0.46,
  crestBand: 0.33,
} as const

export const SPIKES = {
  scales: {
    small: { maxLegBars: 6, minMoveATR: 5.8 },
    medium: { maxLegBars: 10, minMoveATR: 7 },
    large: { maxLegBars: 15, minMoveATR: 8 },
  } satisfies PerScale<object>,
  minLegBars: 3,
  /** The least slope of a spike, per bar. */
  minSlope: 0.9,
  /** Shares of the rise. The fall through `nearTop` completes a spike, and the one through `neckline` confirms it. */
  maxBend: 0.25,
  nearTop: 0.45,
  neckline: 0.62,
  dwellBand: 0.2,
  /** The fall through `nearTop` may take this many times as long as the rise through it. */
  dropSpeed: 1.7,
  /** Closes within the dwell band, for each bar of the rise. */
  dwellFactor: 0.45,
}
