/*
 * Grades a finished phase by how well its bars fit the action that the state machine gave it.
 * `measurePhase` condenses the span into a few numbers, the entry in `TERMS` for the action turns
 * them into points, and the phases before it may add a bonus. The points are then summed and
 * capped. Nothing is kept here: the caller owns the history and must pass it without the current
 * phase.
 */
import type { MainForceAction } from '#packages/core/analysis/MainForceResult.ts'
import { countIn } from '#packages/core/indicators/series/spans.ts'
import {
  averageTurnoverRate,
  hasLongShadow,
  highLowRange,
  obvTrend,
  relativeVolume,
  returnBetween,
  type MainForceSeries,
} from './measures.ts'

/**
 * The present terms and bonuses add up to 93 at most, for a shakeout.
 */
const MAX_SCORE = 100

/**
 * Both ends are bar indexes that belong to the phase.
 */
export interface Phase {
  action: MainForceAction
  startIndex: number
  endIndex: number
}

type Tier = [limit: number, bonus: number]
type PhaseMeasures = ReturnType<typeof measurePhase>

/**
 * The first tier that holds wins, so limits must rise here: a volume of 0.75 misses 0.6, meets 0.8
 * and gets 10. Were 1 listed first, it would get 5.
 */
const below = (value: number, ...tiers: Tier[]) => tierBonus(tiers, (limit) => value < limit)
/**
 * Here limits must fall, for the same reason. A value equal to a limit does not reach its tier.
 */
const above = (value: number, ...tiers: Tier[]) => tierBonus(tiers, (limit) => value > limit)

/** The terms of each score. The first is its base. */
const TERMS: Record<MainForceAction, (phase: PhaseMeasures) => number[]> = {
  // Volume that flows in while the price hardly moves earns 15. If the price has moved by 5% or
  // more, the inflow alone earns 8.
  accumulation: ({ volume, obv, size, turnover }) => [
    30,
    below(volume, [0.6, 15], [0.8, 10], [1, 5]),
    obv > 0.05 && size < 0.05 ? 15 : above(obv, [0, 8]),
    below(size, [0.03, 10], [0.06, 5]),
    below(turnover, [1.5, 10], [3, 5]),
  ],
  // One bar with a long shadow earns the full 20, and further ones add nothing.
  probe: ({ longShadows, size, turnover }) => [
    40,
    above(longShadows, [0, 20]),
    below(size, [0.02, 15], [0.04, 8]),
    below(turnover, [2, 8], [3.5, 4]),
  ],
  shakeout: ({ drawdown, volume, size, holdsShortMa, turnover }) => [
    30,
    below(drawdown, [-0.04, 15], [-0.02, 8]),
    below(volume, [0.7, 12], [0.9, 7]),
    below(size, [0.03, 12], [0.05, 6]),
    holdsShortMa ? 8 : 0,
    below(turnover, [1, 8], [1.5, 4]),
  ],
  rally: ({ change, volume, obv, turnover }) => [
    30,
    above(change, [0.1, 20], [0.05, 12], [0.02, 6]),
    above(volume, [1.3, 12], [1, 7]),
    above(obv, [0.1, 10], [0, 5]),
    above(turnover, [3, 10], [2, 5]),
  ],
  // A phase that meets both volume conditions gets the larger bonus, not the sum. Volume of 1.4
  // with a change of 0.015 fails the first and gets 8.
  distribution: ({ volume, change, obv, turnover }) => [
    30,
    Math.max(volume > 1.3 && change < 0.01 ? 15 : 0, volume > 1 && change < 0.02 ? 8 : 0),
    below(obv, [-0.05, 15], [0, 8]),
    below(change, [-0.03, 10], [0, 5]),
    above(turnover, [4, 10], [2.5, 5]),
  ],
}

/** `history` holds the phases that ended before this one, oldest first. */
export function scorePhase(series: MainForceSeries, phase: Phase, history: readonly MainForceAction[]): number {
  const terms = TERMS[phase.action](measurePhase(series, phase))
  // The sequence bonus is the starting value of the sum.
  const score = terms.reduce((sum, term) => sum + term, phaseSequenceBonus(phase.action, history))
  return Math.min(score, MAX_SCORE)
}

/**
 * `drawdown` spans the lowest low and the highest high in whatever order they came: 95 and 100
 * give -0.05. Without a short average the close is compared with itself, so `holdsShortMa` is true
 * for a positive close.
 */
function measurePhase(series: MainForceSeries, { startIndex: first, endIndex: last }: Phase) {
  const change = returnBetween(series, first, last)
  const { high, low } = highLowRange(series, first, last)
  const close = series.close[last]!
  return {
    change,
    size: Math.abs(change),
    volume: relativeVolume(series, first, last),
    obv: obvTrend(series, first, last),
    // Without turnover rates it is NaN, which falls into no tier.
    turnover: averageTurnoverRate(series, first, last) || NaN,
    longShadows: countIn(first, last, (i) => hasLongShadow(series, i)),
    drawdown: high > 0 ? low / high - 1 : 0,
    holdsShortMa: close > 0.98 * (series.shortMa[last] || close),
  }
}

/** A phase is more believable when it follows the one that usually comes before it. */
function phaseSequenceBonus(action: MainForceAction, history: readonly MainForceAction[]): number {
  const last = history.at(-1)
  if (action === 'shakeout' || action === 'distribution') return last === 'rally' ? 8 : 0
  if (action !== 'rally') return 0
  // The probe counts only as part of a full sequence. If the accumulation before it was too short
  // to enter the history, the rally gets nothing.
  if (last === 'probe') return history.at(-2) === 'accumulation' ? 10 : 0
  if (last === 'accumulation') return 5
  return last === 'shakeout' ? 8 : 0
}

/**
 * NaN fails every comparison and so ends at 0.
 */
function tierBonus(tiers: Tier[], holds: (limit: number) => boolean): number {
  return tiers.find(([limit]) => holds(limit))?.[1] ?? 0
}
