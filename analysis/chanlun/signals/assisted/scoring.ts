// The measures that the three types of assisted points share.
import type { ChanLunContext } from '#analysis/chanlun/ChanLunContext.ts'
import type { Side } from '#analysis/chanlun/signals/sides.ts'
import { endOf, type Movement } from '#analysis/chanlun/structure/movements.ts'
import type { ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunEvidence } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { Decimal, decimalSum } from '#packages/core/math/Decimal.ts'
import type { ChanLunSignalProfile } from './profiles.ts'

const LEVEL_WEIGHTS = { xd: 1, bi_expanded: 0.96, bi: 0.92 }
const FLOOR = 0.001
/** Below this price the floor would dwarf the pivot itself, so it becomes a share of the price. */
const CHEAP_PRICE = 0.01
const FADING_BARS = 80
const MIN_TIMELINESS = 0.2

/** From this age on, in bars, a point's scores no longer change. */
export const FADED_AGE = FADING_BARS * (1 - MIN_TIMELINESS)

/** One pivot, looked at from one side. */
export interface Setup {
  context: ChanLunContext
  macdHistogram: Column
  profile: ChanLunSignalProfile
  side: Side
  zhongShu: ChanLunZhongShu
  height: number
  levelWeight: number
  /** The least height, risk and MACD area by which anything is divided. */
  floor: number
}

export function measureZhongShu({ zg, zd, level }: ChanLunZhongShu): Pick<Setup, 'height' | 'levelWeight' | 'floor'> {
  const price = Math.max(Math.abs(zg), Math.abs(zd))
  const floor = price > 0 && price < CHEAP_PRICE ? FLOOR * price : FLOOR
  return { height: Math.max(decimalSub(zg, zd), floor), levelWeight: LEVEL_WEIGHTS[level], floor }
}

export interface Trade {
  /** The trade is entered at the close of this movement's last bar. */
  movement: Movement
  /** The stop lies beyond this price, by `stopShare` of the profile's buffer. */
  protectedPrice: number
  stopShare: number
  /** The target is this price, or `targetShare` of the profile's expansion if that is further. */
  leastTarget: number
  targetShare: number
}

export function calcRiskReward({ context, profile, side, height, floor }: Setup, trade: Trade): number {
  const entry = context.candles.close[endOf(trade.movement).index]!
  const stop = trade.protectedPrice - side.sign * height * profile.stopBufferFactor * trade.stopShare
  const expanded = entry + side.sign * height * profile.targetExpansion * trade.targetShare
  const target = side.sign * Math.max(side.sign * trade.leastTarget, side.sign * expanded)
  return decimalDiv(Math.abs(decimalSub(target, entry)), Math.max(floor, Math.abs(decimalSub(entry, stop))))
}

export function calcRiskRewardScore(riskReward: number, minimum: number): number {
  return clamp01(riskReward / Math.max(0.1, minimum))
}

export function calcTimelinessScore({ context }: Setup, movement: Movement): number {
  const age = context.barCount - 1 - endOf(movement).index
  return age >= FADED_AGE ? MIN_TIMELINESS : 1 - age / FADING_BARS
}

export function calcPenaltyScore(strength: number, distance: number): number {
  return Math.min(1, Math.max(0, 0.55 - strength) + Math.min(0.35, distance * 0.01))
}

/** Adds the weighted total, raised by `boost`, and its grade. */
export function buildEvidence(
  { profile: { weights } }: Setup,
  parts: Omit<ChanLunEvidence, 'totalScore' | 'confidence'>,
  boost = 1,
): ChanLunEvidence {
  const sum =
    parts.structureScore * weights.structure +
    parts.divergenceScore * weights.divergence +
    parts.crossLevelScore * weights.crossLevel +
    parts.timelinessScore * weights.timeliness -
    parts.penaltyScore * weights.penalty
  const totalScore = clamp01(sum * boost)
  return { ...parts, totalScore, confidence: toConfidence(totalScore) }
}

export function riskRewardTrigger(riskReward: number): string {
  return `风险收益比R=${riskReward.toFixed(2)}`
}

export function clamp01(value: number): number {
  return clamp(value, 0, 1)
}

export function decimalSub(a: number, b: number): number {
  return decimalSum(a, -b)
}

export function decimalDiv(a: number, b: number): number {
  return b === 0 ? 0 : Decimal.div(a, b).toNumber()
}

function toConfidence(total: number): ChanLunEvidence['confidence'] {
  if (total >= 0.75) return 'high'
  return total >= 0.5 ? 'medium' : 'low'
}
