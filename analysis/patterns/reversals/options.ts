import type { PerScale } from '#analysis/patterns/scan/options.ts'

export const REVERSALS = {
  /** Bars from the first top to the last. Three tops may span half as much again. */
  minSpan: { small: 8, medium: 12, large: 16 } satisfies PerScale<number>,
  maxSpan: 100,
  /** Bars between two neighbouring pivots. */
  minLegBars: 3,
  /** A share of the height. A leg with a deeper pullback hides a swing that the pivots skipped. */
  maxLegPullback: 0.4,
  /** In reference ranges. A double top below the first is shallow, and needs a stronger move into it. */
  minHeight: 2.5,
  shallowFloor: 2,
  /** How far equal tops may differ: as a share of the height, and in reference ranges. The smaller counts. */
  topEquality: 0.2,
  topEqualityAtr: 1.1,
  /** The rise from the base to the first top, in heights. */
  priorMove: { normal: 1.3, shallow: 2 },
  /** The rise into the first top within one span before it, in heights. */
  priorTrend: { normal: 1.1, shallow: 1.8 },
  minPriorTrendBars: 15,
  maxLegImbalance: 2.5,
  /** How far the prices of two shoulders may differ, in reference ranges. */
  maxShoulderGap: 2.5,
  /** A top is reported once price has left its last pivot by this share of the height. */
  detectionDistance: { small: 0.4, medium: 0.3, large: 0.3 } satisfies PerScale<number>,
  wideDetectionDistance: 0.35,
}
