/*
 * Names the pattern that two trendlines form, from the rise of each line, the taper and whether
 * channels are allowed. The rows of one table are tried in order, and the order matters because
 * the rules overlap: slopes of -0.15 and 0.25 with a taper of 0.6 suit both an ascending and a
 * symmetrical triangle, and the ascending one wins. Bearish and falling shapes have no rules of
 * their own but are turned over and tested as their counterparts. A band that suits no row gives
 * `undefined`, and the caller drops it.
 */
import { imbalance, isBetween } from '#analysis/patterns/scan/geometry.ts'
import type { PatternDirection } from '#packages/core/analysis/patterns.ts'
import type { PatternId } from '#packages/core/analysis/patternVocabulary.ts'
import { TRENDLINES } from './options.ts'

/** The proportions of the band between two trendlines. */
interface Proportions {
  /** Each line's rise over the span, in heights of the band. */
  upper: number
  lower: number
  /** The final height over the initial one. */
  taper: number
  /** Channels belong to the extended catalogue, and need more pivots than the others. */
  mayBeChannel: boolean
}

export interface BandKind {
  pattern: PatternId
  direction: PatternDirection
}

const { flat, nearFlat, rising, symmetric, channel, parallelTolerance } = TRENDLINES

/** The first row that matches counts. */
const BAND_KINDS: (BandKind & { matches(band: Proportions): boolean })[] = [
  {
    pattern: 'rectangle',
    direction: 'neutral',
    matches: ({ upper, lower, taper }) =>
      Math.max(Math.abs(upper), Math.abs(lower)) <= flat && isBetween(taper, 0.85, 1.18),
  },
  { pattern: 'ascending_triangle', direction: 'bullish', matches: isAscendingTriangle },
  { pattern: 'descending_triangle', direction: 'bearish', matches: (band) => isAscendingTriangle(flip(band)) },
  {
    pattern: 'symmetrical_triangle',
    direction: 'neutral',
    // The upper line must fall and the lower one rise, so slopes of -0.3 and 0.3 match with a
    // taper of 0.4.
    matches: ({ upper, lower, taper }) =>
      Math.min(-upper, lower) >= symmetric && isBetween(taper, 0.1, 0.65) && imbalance(-upper, lower) <= 2.5,
  },
  { pattern: 'rising_wedge', direction: 'bearish', matches: isRisingWedge },
  { pattern: 'falling_wedge', direction: 'bullish', matches: (band) => isRisingWedge(flip(band)) },
  { pattern: 'ascending_channel', direction: 'neutral', matches: isAscendingChannel },
  { pattern: 'descending_channel', direction: 'neutral', matches: (band) => isAscendingChannel(flip(band)) },
]

export function classifyBand(band: Proportions): BandKind | undefined {
  return BAND_KINDS.find((kind) => kind.matches(band))
}

/**
 * Turning the band over swaps the lines and negates their slopes, while the taper stays as it is.
 */
function flip(band: Proportions): Proportions {
  return { ...band, upper: -band.lower, lower: -band.upper }
}

function isAscendingTriangle({ upper, lower, taper }: Proportions): boolean {
  const tilt = Math.abs(upper)
  // A tilt of 0.2 still counts as level if the lower line rises by at least 0.6.
  const isLevel = tilt <= flat || (tilt <= nearFlat && lower >= 3 * tilt)
  return isLevel && lower >= rising && isBetween(taper, 0.1, 0.7)
}

function isRisingWedge({ upper, lower, taper }: Proportions): boolean {
  return upper >= rising && lower >= 1.3 * upper && isBetween(taper, 0.1, 0.6)
}

function isAscendingChannel({ upper, lower, taper, mayBeChannel }: Proportions): boolean {
  // The tolerance is a share of the larger signed slope, so a falling band fails here and matches
  // after a flip.
  const isParallel =
    isBetween(taper, 0.8, 1.25) && Math.abs(upper - lower) <= parallelTolerance * Math.max(upper, lower)
  return mayBeChannel && isParallel && Math.min(upper, lower) >= channel
}
