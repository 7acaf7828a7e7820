// Type 3: the price leaves the pivot, comes back to its edge and turns there.
import { invalidationAt } from '#analysis/chanlun/signals/invalidation.ts'
import { markAt } from '#analysis/chanlun/signals/sides.ts'
import { extremeOf, isBeyond, type Movement } from '#analysis/chanlun/structure/movements.ts'
import { locateZhongShu } from '#analysis/chanlun/structure/pivots.ts'
import type { ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import {
  buildEvidence,
  calcPenaltyScore,
  calcRiskReward,
  calcRiskRewardScore,
  calcTimelinessScore,
  riskRewardTrigger,
  type Setup,
} from './scoring.ts'

/** How many segments are searched for the leaving one, and how many after that for the retest. */
const LEAVING_SEGMENTS = 5
const RETEST_SEGMENTS = 4

/**
 * The first text of `buy` and `sell` tells of the retest and goes before the risk-reward trigger;
 * the others follow it.
 */
const OF_STROKES = {
  structureScore: 0.72,
  divergenceScore: 0.42,
  crossLevelScore: 0.48,
  guardName: 'guard',
  buy: ['中枢上方离开后回踩', '三类向上转折确认'],
  sell: ['中枢下方离开后反抽', '三类向下转折确认'],
} as const

const OF_SEGMENTS = {
  structureScore: 0.75,
  divergenceScore: 0.45,
  crossLevelScore: 0.52,
  guardName: 'segmentGuard',
  buy: ['段中枢上方离开线段后回踩', '三类向上转折确认(段级)', '线段级离开/回试'],
  sell: ['段中枢下方离开线段后反抽', '三类向下转折确认(段级)', '线段级离开/回试'],
} as const

/**
 * Returns the earliest exit whose retest passes, not the strongest one.
 */
export function findThirdTypeSignal(setup: Setup): ChanLunSignal | undefined {
  const { context, profile, side, zhongShu } = setup
  const { movements, end } = locateZhongShu(context, zhongShu)
  const [leavingCount, retestCount] =
    zhongShu.level === 'xd' ? [LEAVING_SEGMENTS, RETEST_SEGMENTS] : [profile.maxDepartureBis, profile.maxDepartureBis]

  for (const leave of movements.slice(end + 1, end + 1 + leavingCount)) {
    // A type-3 exit goes through the edge opposite to the one that type 1 breaks, hence `turning`
    // where type 1 tests `leaving`.
    if (leave.direction !== side.turning) continue
    if (!isBeyond(extremeOf(leave, side.turning), zhongShu[side.turningEdge], side.turning)) continue
    // Ids serve as positions in `movements` here. Just the first sure movement back is judged; if
    // it fails, the search goes on with the next exit, not with a later retest of this one.
    const retest = movements
      .slice(leave.id + 1, leave.id + 1 + retestCount)
      .find(({ direction, isSure }) => direction === side.leaving && isSure)
    const point = retest && judgeRetest(setup, leave, retest)
    if (point) return point
  }
  return undefined
}

function judgeRetest(setup: Setup, leave: Movement, retest: Movement): ChanLunSignal | undefined {
  const { profile, side, zhongShu, levelWeight } = setup
  const touch = checkThirdTypeTouch(setup, extremeOf(retest, side.leaving))
  if (!touch) return undefined

  const riskReward = calcRiskReward(setup, {
    movement: retest,
    protectedPrice: touch.guard,
    stopShare: 0.75,
    leastTarget: extremeOf(leave, side.turning),
    targetShare: 0.9,
  })
  // With the balanced profile the ratio must reach 1.35 * 0.8 = 1.08 and the strength 0.5 * 0.8 =
  // 0.4.
  const minRiskReward = profile.minRiskReward * 0.8
  const rewardScore = calcRiskRewardScore(riskReward, minRiskReward)
  // The balanced profile at a stroke pivot, with full reward and touch scores, gives (0.3224 + 0.2
  // + 0.18) * 0.92, about 0.65.
  const strength = (profile.thirdTypeStrength * 0.62 + rewardScore * 0.2 + touch.touchScore * 0.18) * levelWeight
  if (riskReward < minRiskReward || strength < profile.minSignalStrength * 0.8) return undefined

  const level = zhongShu.level === 'xd' ? OF_SEGMENTS : OF_STROKES
  const [retested, ...confirmed] = level[side.name]
  const explain = buildEvidence(setup, {
    structureScore: (level.structureScore + touch.touchScore * 0.12) * levelWeight,
    divergenceScore: level.divergenceScore + rewardScore * 0.2,
    crossLevelScore: level.crossLevelScore,
    timelinessScore: calcTimelinessScore(setup, retest),
    penaltyScore: calcPenaltyScore(strength, touch.touchDistancePct * 100),
    triggers: [retested, riskRewardTrigger(riskReward), ...confirmed],
    missing: ['背驰证据较弱'],
    ...invalidationAt(side, [level.guardName, touch.guard]),
  })
  return { ...markAt(retest, zhongShu, 'assisted'), type: side.points[2], strength, explain }
}

/** The retest must end close to the edge, and not past the guard inside it. The distance is in pivot heights. */
function checkThirdTypeTouch({ profile, side, zhongShu, height }: Setup, price: number) {
  // With a sign of 1 and a tolerance of 0.015, an edge of 100 puts the guard at 98.5 and an edge
  // of -100 at -101.5.
  const tolerance = profile.pullbackTolerancePct
  const edge = zhongShu[side.turningEdge]
  // Below zero, too, the guard has to lie inside the pivot.
  const guard = edge * (1 - Math.sign(edge) * side.sign * tolerance)
  const touchDistancePct = Math.abs(price - edge) / height
  // The distance counts on both sides of the edge, so a retest that stops too far short of it
  // fails too. The limit is 0.04 for the conservative profile, whose 4 * 0.008 is less, and 0.06
  // for the balanced one.
  const maxDistance = Math.max(4 * tolerance, 0.04)
  if (isBeyond(price, guard, side.leaving) || touchDistancePct > maxDistance) return undefined
  // The score falls from 1 at the edge to 0.5 at the greatest distance allowed.
  return { guard, touchScore: 1 - touchDistancePct / (2 * maxDistance), touchDistancePct }
}
