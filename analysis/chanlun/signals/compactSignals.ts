/*
 * Thins out a list of points in one pass over a copy sorted by bar and then by type. Each point
 * meets just the last one kept: either both stay, or the winner takes that last slot and the loser
 * joins its alternates. The result therefore stays in bar order, and the given points are not
 * changed.
 */
import {
  CHANLUN_SIGNAL_TYPE_ORDER,
  type ChanLunMark,
  type ChanLunSignal,
} from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import type { ChanLunSignalProfile } from './assisted/profiles.ts'

/** Keeps one of each group of points that crowd together, and lists the others among its `alternates`. */
export function compactSignals(points: readonly ChanLunSignal[], profile: ChanLunSignalProfile): ChanLunSignal[] {
  const kept: ChanLunSignal[] = []
  for (const point of points.toSorted(byIndexThenType)) {
    const last = kept.at(-1)
    const winner = last && winnerOf(last, point, profile)
    if (!winner) kept.push(point)
    else kept[kept.length - 1] = mergeSignalAlternates(winner, winner === last ? point : last)
  }
  return kept
}

export function byIndex(a: ChanLunMark, b: ChanLunMark): number {
  return a.index - b.index
}

export function byIndexThenType(a: ChanLunSignal, b: ChanLunSignal): number {
  return byIndex(a, b) || byType(a, b)
}

function byType(a: ChanLunSignal, b: ChanLunSignal): number {
  return CHANLUN_SIGNAL_TYPE_ORDER[a.type] - CHANLUN_SIGNAL_TYPE_ORDER[b.type]
}

/** Undefined if both may stay. */
function winnerOf(earlier: ChanLunSignal, later: ChanLunSignal, profile: ChanLunSignalProfile) {
  const distance = later.index - earlier.index
  if (earlier.type.endsWith('buy') !== later.type.endsWith('buy')) {
    // With the balanced profile, after a point of 0.7 the opposite one needs 0.82 within 8 bars;
    // the cap at 1 lets a full-strength point pass after any other.
    const isWeak = later.strength < Math.min(1, earlier.strength + profile.oppositeStrengthBuffer)
    return isWeak && distance <= profile.oppositeSuppressionBars ? earlier : undefined
  }
  if (distance > profile.minSignalSpacing) return undefined
  // The lower type order wins, then the greater strength; on a full tie the earlier point stays.
  return (byType(later, earlier) || earlier.strength - later.strength) < 0 ? later : earlier
}

/** One entry for each type, with the highest strength seen for it; the strongest first. */
function mergeSignalAlternates(winner: ChanLunSignal, loser: ChanLunSignal): ChanLunSignal {
  const all = [
    ...(winner.alternates ?? []),
    { type: loser.type, strength: loser.strength },
    ...(loser.alternates ?? []),
  ]
  // Sorting first makes the first entry of a type its strongest, which is the one the filter
  // keeps.
  all.sort((a, b) => b.strength - a.strength)
  return { ...winner, alternates: all.filter((entry, i) => all.findIndex(({ type }) => type === entry.type) === i) }
}
