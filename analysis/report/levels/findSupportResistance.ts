import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { difference } from '#analysis/report/series.ts'
import { clusterPrices } from './clusterPrices.ts'
import { findLevelCandidates, sideOf, type LevelCandidate, type LevelType } from './levelCandidates.ts'

const CLUSTER_TOLERANCE = 0.003
const LEVELS_PER_SIDE = 3
/** In percent: a level so far away says nothing about now. */
const FARTHEST = 10

const HOLD = { touch: 0.005, return: 0.003, closes: 3 }
const FEWEST_TOUCHES = 2
/** These prices follow from a rule, whether or not anything has happened there. */
const DRAWN_BY_RULE = ['roundPrice', 'fibonacci']
const RANGE_BARS = 20
const TIERS = { A: 60, B: 40 }

export interface PriceLevel {
  price: number
  type: LevelType
  /** 0 to 100, by touches and by the number of ways that lead to it. */
  strength: number
  methods: string[]
  touches: number
  /** From the last close. */
  distancePercent: number
  /** Whether it has been both support and resistance. */
  isRoleReversed: boolean
  /** The strength, less the farther away the level is. */
  effectiveStrength: number
  priceMin: number
  priceMax: number
  /** The share of its touches after which price turned back, from 0 to 1. */
  holdRate: number
  /** 0 to 100. */
  conviction: number
  tier: 'A' | 'B' | 'C'
}

/** A level before what came of its touches is looked at. */
type LevelCluster = Omit<PriceLevel, 'priceMin' | 'priceMax' | 'holdRate' | 'conviction' | 'tier'>

export interface SupportResistance {
  /** The strongest first. */
  supports: PriceLevel[]
  resistances: PriceLevel[]
  /** The last close; 0 without bars. */
  currentPrice: number
}

export function findSupportResistance(bars: BarColumns): SupportResistance {
  if (bars.length === 0) return { supports: [], resistances: [], currentPrice: 0 }
  const currentPrice = bars.close[bars.length - 1]!
  const range = meanRange(bars)
  const levels = clusterLevelCandidates(findLevelCandidates(bars, currentPrice), currentPrice)
    .filter((level) => isWorthDrawing(level, currentPrice, range))
    .toSorted((a, b) => b.effectiveStrength - a.effectiveStrength)

  const pick = (wanted: LevelType) => {
    const picked: LevelCluster[] = []
    for (const level of levels) {
      if (picked.length === LEVELS_PER_SIDE) break
      if (level.type === wanted && picked.every((other) => Math.abs(other.price - level.price) >= range / 2)) {
        picked.push(level)
      }
    }
    return picked.map((level): PriceLevel => {
      const holdRate = levelHoldRate(bars, level.price, level.type)
      const halfBand = (range / 4) * (0.6 + (level.strength / 100) * 0.8)
      const conviction = convictionOf(level, holdRate)
      return {
        ...level,
        holdRate,
        priceMin: level.price - halfBand,
        priceMax: level.price + halfBand,
        conviction,
        tier: conviction >= TIERS.A ? 'A' : conviction >= TIERS.B ? 'B' : 'C',
      }
    })
  }
  return { supports: pick('support'), resistances: pick('resistance'), currentPrice }
}

/**
 * A level that price has broken is none any more. It needs more than a rule to stand on, and at the price itself it would
 * say nothing.
 */
function isWorthDrawing(
  { price, type, methods, effectiveStrength }: LevelCluster,
  currentPrice: number,
  range: number,
): boolean {
  const isSeen = methods.some((method) => !DRAWN_BY_RULE.includes(method))
  const isApart = Math.abs(difference(price, currentPrice)) > range / 2
  return type === sideOf(price, currentPrice) && effectiveStrength > 0 && isSeen && isApart
}

export function clusterLevelCandidates(candidates: LevelCandidate[], currentPrice: number): LevelCluster[] {
  return clusterPrices(candidates, CLUSTER_TOLERANCE).map(({ price, touches, items }) => {
    const methods = [...new Set(items.flatMap((item) => item.methods))]
    const supports = items.filter(({ type }) => type === 'support').length
    const resistances = items.length - supports
    const majority = supports > resistances ? 'support' : 'resistance'
    const byTouches = Math.min(65, Math.round(Math.log2(touches + 1) * 18))
    const strength = Math.min(100, byTouches + Math.min(35, 10 * methods.length))
    const distancePercent = (Math.abs(price - currentPrice) / currentPrice) * 100
    return {
      price,
      type: supports === resistances ? sideOf(price, currentPrice) : majority,
      strength,
      effectiveStrength: Math.round(strength * Math.max(0, 1 - distancePercent / FARTHEST)),
      methods,
      touches,
      distancePercent,
      isRoleReversed: supports > 0 && resistances > 0,
    }
  })
}

export function levelHoldRate({ length, high, low, close }: BarColumns, price: number, type: LevelType): number {
  const margin = price * HOLD.touch
  const isSupport = type === 'support'
  const turned = price * (isSupport ? 1 + HOLD.return : 1 - HOLD.return)
  let touches = 0
  let held = 0
  for (let i = 5; i < length - HOLD.closes; i++) {
    const isTouched = isSupport
      ? low[i]! <= price + margin && close[i]! >= price - 1.5 * margin
      : high[i]! >= price - margin && close[i]! <= price + 1.5 * margin
    if (!isTouched) continue
    touches++
    for (let next = i + 1; next <= i + HOLD.closes; next++) {
      if (isSupport ? close[next]! <= turned : close[next]! >= turned) continue
      held++
      break
    }
  }
  return touches < FEWEST_TOUCHES ? 0.5 : held / touches
}

function convictionOf(
  { effectiveStrength, touches, isRoleReversed }: Pick<PriceLevel, 'effectiveStrength' | 'touches' | 'isRoleReversed'>,
  holdRate: number,
): number {
  const points = 0.6 * effectiveStrength + 25 * holdRate + Math.min(10, touches) + (isRoleReversed ? 5 : 0)
  return clamp(Math.round(points), 0, 100)
}

/** The height of a usual bar. Levels within half of that are one. */
function meanRange({ length, high, low }: BarColumns): number {
  const first = Math.max(0, length - RANGE_BARS)
  let sum = 0
  for (let i = first; i < length; i++) sum += high[i]! - low[i]!
  return sum / (length - first)
}
