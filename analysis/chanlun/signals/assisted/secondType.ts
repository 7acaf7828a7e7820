// Type 2: the first pullback after a type-1 point stays short of its extreme.
import { invalidationAt, levelsStillHeld } from '#analysis/chanlun/signals/invalidation.ts'
import { markAt } from '#analysis/chanlun/signals/sides.ts'
import { endOf, extremeOf, isBeyond, startOf, type Movement } from '#analysis/chanlun/structure/movements.ts'
import type { ChanLunBi } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import type { Candidate } from './firstType.ts'
import {
  buildEvidence,
  calcPenaltyScore,
  calcRiskReward,
  calcRiskRewardScore,
  calcTimelinessScore,
  riskRewardTrigger,
  type Setup,
} from './scoring.ts'

const TRIGGERS = {
  buy: { holds: '一类向上转折后回调不创新低', confirmed: '二类向上转折确认' },
  sell: { holds: '一类向下转折后反抽不过高', confirmed: '二类向下转折确认' },
}

export function buildSecondTypeSignal(setup: Setup, first: Candidate): ChanLunSignal | undefined {
  const { profile, side, zhongShu, levelWeight } = setup
  const [rebound, pullback] = findReboundAndPullback(setup, first.bi)
  // A missing movement fails here as well as an unsure pullback; the rebound itself may still be
  // unsure.
  if (!rebound || !pullback?.isSure) return undefined
  const extreme = extremeOf(first.bi, side.leaving)
  const level = extremeOf(pullback, side.leaving)
  if (!isBeyond(level, extreme, side.turning)) return undefined

  // The trade is entered at the pullback's close but protected at the type-1 extreme, and it aims
  // at least for the rebound's extreme.
  const riskReward = calcRiskReward(setup, {
    movement: pullback,
    protectedPrice: extreme,
    stopShare: 0.85,
    leastTarget: extremeOf(rebound, side.turning),
    targetShare: 1,
  })
  // The demands are lower than for type 1: under the balanced profile the ratio must reach 1.35 *
  // 0.85 = 1.1475 and the strength 0.5 * 0.9 = 0.45.
  const minRiskReward = profile.minRiskReward * 0.85
  const rewardScore = calcRiskRewardScore(riskReward, minRiskReward)
  // The candidate's strength comes without the level weight, so it is applied once here: 0.7 with
  // a full reward score at a stroke pivot gives (0.504 + 0.28) * 0.92, about 0.72.
  const strength = (first.strength * 0.72 + rewardScore * 0.28) * levelWeight
  if (riskReward < minRiskReward || strength < profile.minSignalStrength * 0.9) return undefined

  const { holds, confirmed } = TRIGGERS[side.name]
  const explain = buildEvidence(setup, {
    structureScore: 0.78 * levelWeight,
    divergenceScore: Math.min(1, first.divergenceRatio * 0.85),
    crossLevelScore: 0.45,
    timelinessScore: calcTimelinessScore(setup, pullback),
    penaltyScore: calcPenaltyScore(strength, (1 - rewardScore) * 100),
    triggers: [holds, riskRewardTrigger(riskReward), `${zhongShu.level === 'xd' ? '线段级' : '笔级'}${confirmed}`],
    missing: ['高级别共振', '放量确认'],
    ...invalidationAt(
      side,
      ...levelsStillHeld(
        side,
        level,
        ['first', extreme],
        ['leavingEdge', zhongShu[side.leavingEdge]],
        ['pullback', level],
      ),
    ),
  })
  return { ...markAt(pullback, zhongShu, 'assisted'), type: side.points[1], strength, explain }
}

function findReboundAndPullback({ context, side, zhongShu }: Setup, first: ChanLunBi): (Movement | undefined)[] {
  // The two strokes right after the type-1 stroke, taken by position; near the end of the data one
  // or both are missing.
  if (zhongShu.level !== 'xd') return context.bis.slice(first.id + 1, first.id + 3)
  // Segments need not start where the type-1 stroke ends, so they are searched by direction and
  // bar; one that starts on the very bar where the earlier movement ends counts.
  const segmentAfter = (earlier: Movement, direction: Movement['direction']) =>
    context.xianDuans.find((later) => later.direction === direction && startOf(later).index >= endOf(earlier).index)
  const rebound = segmentAfter(first, side.turning)
  return [rebound, rebound && segmentAfter(rebound, side.leaving)]
}
