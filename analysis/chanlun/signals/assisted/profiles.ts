import type { ChanLunSignalProfileName } from '#packages/core/analysis/chanlun/chanLunParams.ts'

const CHANLUN_SIGNAL_PROFILE_WEIGHTS = {
  conservative: { structure: 0.36, divergence: 0.3, crossLevel: 0.14, timeliness: 0.2, penalty: 0.28 },
  balanced: { structure: 0.34, divergence: 0.28, crossLevel: 0.16, timeliness: 0.22, penalty: 0.25 },
  aggressive: { structure: 0.3, divergence: 0.26, crossLevel: 0.18, timeliness: 0.26, penalty: 0.2 },
}

const THRESHOLDS = {
  /** The leaving MACD area must be below this share of the entering one. */
  divergenceRatio: { conservative: 0.8, balanced: 0.88, aggressive: 0.95 },
  /** The share of the divergence in the strength of a type-1 point. */
  strengthWeight: { conservative: 0.56, balanced: 0.5, aggressive: 0.42 },
  thirdTypeStrength: { conservative: 0.44, balanced: 0.52, aggressive: 0.6 },
  /** A break of the pivot between these two, in pivot heights, gets the full score. */
  minBreakDistancePct: { conservative: 0.18, balanced: 0.12, aggressive: 0.06 },
  maxBreakDistancePct: { conservative: 1.2, balanced: 1.6, aggressive: 2.1 },
  minRiskReward: { conservative: 1.8, balanced: 1.35, aggressive: 1 },
  minSignalStrength: { conservative: 0.6, balanced: 0.5, aggressive: 0.4 },
  /** How far a type-3 retest may reach into the pivot, as a share of the edge's price. */
  pullbackTolerancePct: { conservative: 0.008, balanced: 0.015, aggressive: 0.03 },
  /** The distances of stop and target, in pivot heights. */
  stopBufferFactor: { conservative: 0.28, balanced: 0.22, aggressive: 0.16 },
  targetExpansion: { conservative: 1, balanced: 1.2, aggressive: 1.4 },
  /** Points of one side within this many bars become one. */
  minSignalSpacing: { conservative: 8, balanced: 6, aggressive: 4 },
  /** How many strokes after a pivot are searched. */
  maxDepartureBis: { conservative: 8, balanced: 12, aggressive: 16 },
  /** Within this many bars, a point of the other side must be stronger by the buffer. */
  oppositeSuppressionBars: { conservative: 12, balanced: 8, aggressive: 5 },
  oppositeStrengthBuffer: { conservative: 0.18, balanced: 0.12, aggressive: 0.08 },
  minEvidenceScore: { conservative: 0.56, balanced: 0.5, aggressive: 0.42 },
}

type Thresholds = Record<keyof typeof THRESHOLDS, number>

/** How much the assisted rules ask of a point. No profile lets an unsure stroke or segment carry one. */
export interface ChanLunSignalProfile extends Thresholds {
  weights: (typeof CHANLUN_SIGNAL_PROFILE_WEIGHTS)[ChanLunSignalProfileName]
}

/** An unknown name gives the balanced profile. */
export function resolveProfile(given: ChanLunSignalProfileName): ChanLunSignalProfile {
  const name = Object.hasOwn(CHANLUN_SIGNAL_PROFILE_WEIGHTS, given) ? given : 'balanced'
  const thresholds = Object.entries(THRESHOLDS).map(([field, values]) => [field, values[name]])
  return { ...(Object.fromEntries(thresholds) as Thresholds), weights: CHANLUN_SIGNAL_PROFILE_WEIGHTS[name] }
}
