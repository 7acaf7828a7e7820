import type { PatternLevels } from '#packages/core/analysis/patterns.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Outcome } from './Detection.ts'
import { valueAt, type Line } from './geometry.ts'
import { SCAN } from './options.ts'

interface NecklinePlan {
  neckline: Line
  invalidation: number
  height: number
  /** The first bar that is watched. */
  start: number
  /** In bars: how long the structure waits for its breakout, and then for its target. */
  maxWait: number
  maxHold: number
  /** The reference range, which gives the breakout's buffer. */
  range: number
}

/** Follows a structure that completes by closing below its neckline. */
export function followNeckline(bars: BarColumns, plan: NecklinePlan): Outcome {
  const { neckline, invalidation, height, start } = plan
  const levelsAt = (index: number) => {
    const breakout = valueAt(neckline, index)
    return { breakout, target: breakout - height, invalidation }
  }
  for (let i = start; i < bars.length; i++) {
    const close = bars.close[i]!
    if (close > invalidation) return { state: 'invalidated', levels: levelsAt(i), resolved: i }
    if (close < valueAt(neckline, i) - SCAN.breakoutBuffer * plan.range) {
      return followBreakout(bars, i, -1, levelsAt(i), plan.maxHold)
    }
    if (i - start + 1 > plan.maxWait) return { state: 'expired', levels: levelsAt(i), resolved: i }
  }
  return { state: 'forming', levels: levelsAt(bars.length - 1) }
}

/** Follows a structure that broke out at the bar `confirmed`: upwards when `sign` is 1, downwards when it is -1. */
export function followBreakout(
  { high, low, close, length }: BarColumns,
  confirmed: number,
  sign: number,
  levels: PatternLevels,
  maxHold: number,
): Outcome {
  const extremes = sign === 1 ? high : low
  for (let i = confirmed + 1; i < length; i++) {
    if (sign * (extremes[i]! - levels.target) >= 0) return { state: 'target_hit', levels, confirmed, resolved: i }
    if (sign * (close[i]! - levels.invalidation) < 0) return { state: 'invalidated', levels, confirmed, resolved: i }
    if (i - confirmed > maxHold) return { state: 'expired', levels, confirmed, resolved: i }
  }
  return { state: 'confirmed', levels, confirmed }
}

/** Returns 1 for a close above the band by more than the buffer, -1 for one below it, and otherwise 0. */
export function breakoutSign(close: number, lower: number, upper: number, range: number): number {
  const buffer = SCAN.breakoutBuffer * range
  return Number(close > upper + buffer) - Number(close < lower - buffer)
}
