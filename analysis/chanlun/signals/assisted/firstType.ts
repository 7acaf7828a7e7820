// Type 1: a stroke breaks out of the pivot with less MACD area than the movement that led into it.
import { invalidationAt, levelsStillHeld } from '#analysis/chanlun/signals/invalidation.ts'
import { calcMacdArea } from '#analysis/chanlun/signals/macd.ts'
import { markAt } from '#analysis/chanlun/signals/sides.ts'
import { endOf, extremeOf, isBeyond, startOf, type Movement } from '#analysis/chanlun/structure/movements.ts'
import type { ChanLunBi } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type {
  ChanLunDivergence,
  ChanLunEvidence,
  ChanLunSignal,
} from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import {
  buildEvidence,
  calcPenaltyScore,
  calcRiskReward,
  calcRiskRewardScore,
  calcTimelinessScore,
  clamp01,
  decimalDiv,
  decimalSub,
  riskRewardTrigger,
  type Setup,
} from './scoring.ts'

/**
 * With the balanced profile this admits breaks from 0.042 to 2.64 pivot heights.
 */
const MIN_BREAK_SCORE = 0.35
const LISTED_CANDIDATES = 4
const SEGMENT_DIVERGENCE_BOOST = 1.03
const LEVEL_NAMES = { xd: '线段中枢', bi_expanded: '扩张中枢', bi: '笔中枢' }
const SIDE_TRIGGERS = { buy: '底背驰成立', sell: '顶背驰成立' }
const MODE_TRIGGERS = {
  trend: { point: '趋势背驰(a+A+b+B+c)：a段MACD面积 > c段', divergence: '趋势背驰(a vs c)' },
  consolidation: { point: '盘整背驰(a+A+b)：进入段MACD面积 > 离开段', divergence: '盘整背驰(a vs b)' },
}

/** The movement that led into the pivot: from the previous pivot of a trend, or else just before it. */
export interface Entering {
  movement: Movement
  divergenceMode: ChanLunDivergence['category']
}

/**
 * Holds what passed the gates of `judgeCandidate`. Its `strength` is still without the pivot's
 * level weight, which the type-1 and type-2 points each apply for themselves.
 */
export interface Candidate {
  bi: ChanLunBi
  enterArea: number
  exitArea: number
  /**
   * The entering area over the leaving one, so above 1 means a weaker exit; the profile's field of
   * the same name is the inverse, a share below 1.
   */
  divergenceRatio: number
  /** The distance of the break, in pivot heights. */
  breakDistancePct: number
  riskReward: number
  strength: number
}

/** Returns the candidates, strongest first. */
export function scanOneTypeCandidates(setup: Setup, entering: Entering): Candidate[] {
  const { context, macdHistogram, profile, zhongShu } = setup
  const enterArea = calcMacdArea(macdHistogram, entering.movement)
  // The slice uses a stroke's id as its position in `bis`, so the two must stay equal. Near the
  // end of the data it just comes out shorter.
  const first = zhongShu.endBiId + 1
  // Rejected strokes vanish through the empty array. The sort is stable, so of equally strong
  // strokes the one nearest the pivot comes first.
  return context.bis
    .slice(first, first + profile.maxDepartureBis)
    .flatMap((bi) => judgeCandidate(setup, bi, enterArea) ?? [])
    .sort((a, b) => b.strength - a.strength)
}

/** The point of the first candidate, and the divergence that it rests on. */
export function describeFirstType(
  setup: Setup,
  { movement, divergenceMode }: Entering,
  candidates: Candidate[],
): { point: ChanLunSignal; divergence: ChanLunDivergence } {
  const { side, zhongShu, levelWeight } = setup
  // The caller has to pass a non-empty list, sorted by strength.
  const best = candidates[0]!
  const { bi } = best
  const mark = markAt(bi, zhongShu, 'assisted')
  const strength = best.strength * levelWeight
  const detail = calcDivergenceDetail(setup, movement, best)
  const composite = fixed(detail.compositeScore)
  // The penalty takes the break as a percentage: at strength 0.5, a break of 0.2 heights gives
  // 0.05 + 0.2 = 0.25, and from 0.35 heights on the distance adds no more.
  const shared = {
    divergenceScore: Math.min(1, best.divergenceRatio),
    timelinessScore: calcTimelinessScore(setup, bi),
    penaltyScore: calcPenaltyScore(strength, best.breakDistancePct * 100),
    divergenceDetail: detail,
  }

  const ofPoint = buildEvidence(setup, {
    ...shared,
    structureScore: 0.82 * levelWeight,
    crossLevelScore: 0.5,
    triggers: [
      '中枢离开',
      SIDE_TRIGGERS[side.name],
      MODE_TRIGGERS[divergenceMode].point,
      `离开力度=${fixed(best.breakDistancePct)}倍`,
      riskRewardTrigger(best.riskReward),
      `候选择优(序号${bi.id - zhongShu.endBiId})`,
      `中枢级别=${LEVEL_NAMES[zhongShu.level]}`,
      `背驰多维=${composite}(M=${fixed(detail.macdScore)}/S=${fixed(detail.slopeScore)}/V=${fixed(detail.volumeScore)})`,
    ],
    missing: ['跨级别确认待验证'],
    ...invalidationAt(
      side,
      ...levelsStillHeld(
        side,
        mark.price,
        ['leavingEdge', zhongShu[side.leavingEdge]],
        ['leavingBi', extremeOf(bi, side.leaving)],
      ),
    ),
    selectionMeta: describeSelection(candidates.slice(0, LISTED_CANDIDATES)),
  })
  const divergenceParts = {
    ...shared,
    structureScore: 0.75 * levelWeight,
    crossLevelScore: 0.4,
    triggers: [MODE_TRIGGERS[divergenceMode].divergence, 'MACD面积衰减', `多维评分=${composite}`],
    missing: ['更高一级别确认'],
    ...invalidationAt(side, ['divergence', mark.price]),
  }
  return {
    point: { ...mark, type: side.points[0], strength, explain: ofPoint },
    divergence: {
      ...mark,
      type: side.divergence,
      macdArea1: best.enterArea,
      macdArea2: best.exitArea,
      category: divergenceMode,
      explain: buildEvidence(setup, divergenceParts, zhongShu.level === 'xd' ? SEGMENT_DIVERGENCE_BOOST : 1),
    },
  }
}

function judgeCandidate(setup: Setup, bi: ChanLunBi, enterArea: number): Candidate | undefined {
  const { macdHistogram, profile, side, zhongShu, height, floor } = setup
  const edge = zhongShu[side.leavingEdge]
  const extreme = extremeOf(bi, side.leaving)
  if (bi.direction !== side.leaving || !bi.isSure || !isBeyond(extreme, edge, side.leaving)) return undefined

  const exitArea = calcMacdArea(macdHistogram, bi)
  if (exitArea >= enterArea * profile.divergenceRatio) return undefined
  const divergenceRatio = decimalDiv(enterArea, Math.max(exitArea, floor))
  const breakDistancePct = decimalDiv(Math.abs(decimalSub(edge, extreme)), height)
  const breakScore = calcBreakDistanceScore(setup, breakDistancePct)
  // The floor can pull the ratio to 1 or below although the share test passed: areas of 0.0009 and
  // 0.0001 over a floor of 0.001 give 0.9.
  if (divergenceRatio <= 1 || breakScore < MIN_BREAK_SCORE) return undefined

  // Take a pivot from 100 to 110, a sign of 1, an entry at 95 and an extreme of 94 under the
  // balanced profile. The stop is 94 - 2.2 = 91.8, the target is the far edge at 110, as 95 + 12
  // is nearer, and the ratio is 15 / 3.2, about 4.69.
  const riskReward = calcRiskReward(setup, {
    movement: bi,
    protectedPrice: extreme,
    stopShare: 1,
    leastTarget: zhongShu[side.turningEdge],
    targetShare: 1,
  })
  if (riskReward < profile.minRiskReward) return undefined

  // The constant 0.15 is the share of the stroke being sure, which every candidate is.
  const rewardScore = calcRiskRewardScore(riskReward, profile.minRiskReward)
  // The shares 0.38, 0.37, 0.15 and 0.1 add up to 1, which keeps the quality within 0 to 1.
  const quality = breakScore * 0.38 + rewardScore * 0.37 + 0.15 + calcTimelinessScore(setup, bi) * 0.1
  const divergence = clamp01((divergenceRatio - 1) / 1.6)
  const strength = clamp01(divergence * profile.strengthWeight + quality * (1 - profile.strengthWeight))
  if (strength < profile.minSignalStrength) return undefined
  return { bi, enterArea, exitArea, divergenceRatio, breakDistancePct, riskReward, strength }
}

/** 1 inside the profile's band, falling to 0 on either side of it. */
function calcBreakDistanceScore({ profile }: Setup, distance: number): number {
  // Inside the band the second branch is at least 1 and gets clamped. With the balanced profile,
  // 0.06 heights score 0.06 / 0.12 = 0.5, 2.4 heights score 0.5 as well, and 3.2 score 0.
  const { minBreakDistancePct: low, maxBreakDistancePct: high } = profile
  return clamp01(distance < low ? distance / low : 1 - (distance - high) / high)
}

function calcDivergenceDetail(setup: Setup, enter: Movement, { bi, divergenceRatio }: Candidate) {
  // The ratio is above 1 for each candidate, so this lies between 0 and 1; a ratio of 2 gives 0.5.
  const macdScore = 1 - 1 / divergenceRatio
  const slopeScore = calcSlopeScore(enter, bi)
  const volumeScore = calcVolumeScore(setup, enter, bi)
  return { macdScore, slopeScore, volumeScore, compositeScore: macdScore * 0.5 + slopeScore * 0.3 + volumeScore * 0.2 }
}

function calcSlopeScore(enter: Movement, exit: Movement): number {
  // Price change per bar; a movement that starts and ends on one bar counts as one bar long, which
  // avoids a division by zero.
  const slopeOf = (movement: Movement) => {
    const start = startOf(movement)
    const end = endOf(movement)
    return Math.abs(decimalSub(end.price, start.price)) / Math.max(1, end.index - start.index)
  }
  const before = slopeOf(enter)
  // A slope falling from 2 to 1.5 scores 0.25, a steeper exit 0, and a flat entering movement also
  // 0, because `decimalDiv` returns 0 for a zero divisor.
  return clamp01(decimalDiv(decimalSub(before, slopeOf(exit)), before))
}

/** A market without volume scores neutral. */
function calcVolumeScore({ context }: Setup, enter: Movement, exit: Movement): number {
  const volumeOf = (movement: Movement) =>
    context.candles.volume
      .subarray(startOf(movement).index, endOf(movement).index + 1)
      .reduce((sum, volume) => sum + (volume || 0), 0)
  const before = volumeOf(enter)
  const after = volumeOf(exit)
  if (before <= 0) return after <= 0 ? 0.5 : 0
  return clamp01((before - after) / before)
}

/**
 * Expects the sorted list, since rank 1 and the discarded rest follow from position alone.
 */
function describeSelection(listed: Candidate[]): ChanLunEvidence['selectionMeta'] {
  return {
    selectedRank: 1,
    candidates: listed.map(
      ({ bi, strength, riskReward }, i) => `#${i + 1} bi${bi.id} 强度${fixed(strength)} R=${fixed(riskReward)}`,
    ),
    discarded: listed.slice(1).map(({ bi, strength }) => `bi${bi.id}：弱于入选候选(${fixed(strength)})`),
  }
}

function fixed(score: number): string {
  return score.toFixed(2)
}
