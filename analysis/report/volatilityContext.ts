import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { lastValue } from './series.ts'

const FEWEST_BARS = 20
const RANGE_BARS = 20
const BASELINE_BARS = 60
/** Fewer ATR values than this have no spread that means anything. */
const FEWEST_VALUES = 10
/** Limits of 10 %, which are rounded to a tick, show within so many bars. */
const LIMIT_BARS = 10
const LIMIT_MOVE = 0.095
/** A bar that stands at its limit all day has next to no body and no range. */
const STILL_BODY = 0.001
const STILL_RANGE = 0.005
const NO_SPREAD = 1e-9

export type VolatilityState = 'extreme_low' | 'low' | 'normal' | 'high' | 'extreme_high'

/** How volatile an instrument is now. The detectors set their thresholds by it. */
export interface VolatilityContext {
  /** The latest ATR against its own mean. */
  volatilityRatio: number
  volatilityState: VolatilityState
  limitUpDetected: boolean
  limitDownDetected: boolean
  /** 0.65 in a calm market, up to 1.76 in a wild one with price limits. */
  sensitivityMultiplier: number
  atr: number
  avgPrice: number
  /** Whether prices behave as under a daily limit. */
  isAShare: boolean
  /** The mean of the bars' ranges, as a share of their closes. */
  avgDailyRange: number
}

const NEUTRAL: VolatilityContext = {
  volatilityRatio: 1,
  volatilityState: 'normal',
  limitUpDetected: false,
  limitDownDetected: false,
  sensitivityMultiplier: 1,
  atr: 0,
  avgPrice: 0,
  isAShare: false,
  avgDailyRange: 0,
}

/** `atr` is the ATR of the same bars. */
export function volatilityContext(bars: BarColumns, atr: Column): VolatilityContext {
  if (bars.length < FEWEST_BARS) return NEUTRAL
  const { latest, ratio, values, mean } = compareToBaseline(atr)
  const limits = findLimitMoves(bars)
  const hasLimitMove = limits.limitUpDetected || limits.limitDownDetected
  let rangeSum = 0
  let closeSum = 0
  for (let i = bars.length - RANGE_BARS; i < bars.length; i++) {
    rangeSum += (bars.high[i]! - bars.low[i]!) / bars.close[i]!
    closeSum += bars.close[i]!
  }
  return {
    volatilityRatio: ratio,
    volatilityState: judgeRatio(ratio, values, mean),
    ...limits,
    sensitivityMultiplier: clamp(Math.sqrt(Math.max(0.01, ratio)), 0.65, 1.6) * (hasLimitMove ? 1.1 : 1),
    atr: latest,
    avgPrice: closeSum / RANGE_BARS,
    avgDailyRange: rangeSum / RANGE_BARS,
  }
}

/** The latest ATR, and how it compares with the mean of the last 60 bars' ones. */
export function compareToBaseline(atr: Column): { latest: number; ratio: number; values: Column; mean: number } {
  const latest = lastValue(atr) || 0
  const values = atr.subarray(-BASELINE_BARS).filter((value) => !Number.isNaN(value))
  let sum = 0
  for (const value of values) sum += value
  const mean = values.length > 0 ? sum / values.length : latest
  return { latest, ratio: mean === 0 ? 1 : latest / mean, values, mean }
}

function judgeRatio(ratio: number, values: Column, mean: number): VolatilityState {
  if (values.length < FEWEST_VALUES) return bandOf(ratio, [0.5, 0.7, 1.5, 2])
  if (mean === 0) return 'normal'
  let squares = 0
  for (const value of values) squares += (value / mean - 1) ** 2
  const spread = Math.sqrt(squares / values.length)
  // An ATR that never changes is no extreme of itself.
  return spread < NO_SPREAD ? 'normal' : bandOf(ratio, [1 - 2 * spread, 1 - spread, 1 + spread, 1 + 2 * spread])
}

function bandOf(ratio: number, [lowest, low, high, highest]: [number, number, number, number]): VolatilityState {
  if (ratio <= lowest) return 'extreme_low'
  if (ratio <= low) return 'low'
  if (ratio >= highest) return 'extreme_high'
  return ratio >= high ? 'high' : 'normal'
}

function findLimitMoves({ length, open, high, low, close }: BarColumns) {
  const found = { limitUpDetected: false, limitDownDetected: false, isAShare: false }
  for (let i = length - LIMIT_BARS + 1; i < length; i++) {
    const before = close[i - 1]!
    const change = (close[i]! - before) / before
    const isStill = Math.abs(open[i]! - close[i]!) / before < STILL_BODY && (high[i]! - low[i]!) / before < STILL_RANGE
    if (change >= LIMIT_MOVE) found.limitUpDetected = true
    if (change <= -LIMIT_MOVE) found.limitDownDetected = true
    if (Math.abs(change) >= LIMIT_MOVE || isStill) found.isAShare = true
  }
  return found
}
