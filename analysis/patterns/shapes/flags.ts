// A flag is a short, narrow drift against a steep pole.
import { lastDrawnBar, lineAlong, withRoles, type Detection, type Outcome } from '#analysis/patterns/scan/Detection.ts'
import { deepestPullback, fitColumn, isBetween, isStraight, unit, valueAt } from '#analysis/patterns/scan/geometry.ts'
import type { BarPoint, Line } from '#analysis/patterns/scan/geometry.ts'
import { followBreakout } from '#analysis/patterns/scan/lifecycle.ts'
import { SCAN } from '#analysis/patterns/scan/options.ts'
import { findPivots, type Pivot } from '#analysis/patterns/scan/pivots.ts'
import { referenceRange, type ScanContext } from '#analysis/patterns/scan/ScanContext.ts'
import type { PatternScale } from '#packages/core/analysis/patterns.ts'
import { highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { FLAGS } from './options.ts'

/**
 * All of it is in the context's own prices. The foot is the low of a plain bar, while the top is a
 * pivot. `length` counts the bars from foot to top, and `range` is the reference range over them.
 */
interface Pole {
  foot: BarPoint
  top: Pivot
  height: number
  length: number
  range: number
}

/** The flag's bars run from the one after the pole's top to `end`. */
interface Channel {
  upper: Line
  lower: Line
  /**
   * The lowest low of the flag so far. It measures the depth, and a later close under it ends the
   * flag.
   */
  lowest: number
  end: number
}

/**
 * A pivot that is not a high gives `false`, which becomes an empty list and vanishes in the
 * flattening. Each high yields one flag at most, from its tallest pole.
 */
export function scanFlags(context: ScanContext, scale: PatternScale): Detection[] {
  return findPivots(context, FLAGS.pivotThreshold).candidates.flatMap((top) => {
    const pole = top.isHigh && findPole(context, top, scale)
    return (pole && detectFlag(context, pole)) || []
  })
}

/** Returns the tallest clean rise into `top`. */
function findPole(context: ScanContext, top: Pivot, scale: PatternScale): Pole | undefined {
  // The top needs 15 bars before it, so one at index 14 is dropped. An equal high in that window
  // is accepted, a higher one is not.
  const earliest = top.index - FLAGS.poleLookback
  if (earliest < 0 || highestIn(context.high, earliest, top.index) > top.price) return undefined
  let best: Pole | undefined
  // The foot moves away from the top, and a later candidate must be strictly taller to win, so of
  // two equally tall poles the shorter one stays. The walk stops at bar 1 even when the window
  // reaches bar 0.
  for (let index = top.index - FLAGS.minPoleBars; index >= Math.max(1, earliest); index--) {
    const foot = { index, price: context.low[index]! }
    const height = top.price - foot.price
    const length = top.index - index
    const range = referenceRange(context, index, top.index)
    // The larger demand rules. At the small scale a pole of 5 bars needs 4 ranges, since 0.55 * 5
    // is just 2.75, but one of 10 bars needs 5.5.
    const isSteep = height >= Math.max(FLAGS.minPoleHeight[scale], FLAGS.minPoleSlope * length) * range
    const pole = { foot, top, height, length, range }
    if (isSteep && height > (best?.height ?? 0) && isClean(context, pole)) best = pole
  }
  return best
}

/**
 * With a height of 10, the closes may pull back by 2, the wick at either end may measure 2, and
 * the closes may bend 2.5 away from the straight line. A low under the foot disqualifies the pole,
 * because the rise would then start elsewhere.
 */
function isClean({ open, low, close }: ScanContext, { foot, top, height }: Pole): boolean {
  const footWick = Math.min(open[foot.index]!, close[foot.index]!) - foot.price
  const topWick = top.price - Math.max(open[top.index]!, close[top.index]!)
  return (
    lowestIn(low, foot.index, top.index) >= foot.price &&
    deepestPullback(close, foot, top) <= FLAGS.maxPullback * height &&
    Math.max(footWick, topWick) <= FLAGS.maxWick * height &&
    isStraight(close, foot, top, FLAGS.maxBend * height)
  )
}

function detectFlag(context: ScanContext, pole: Pole): Detection | undefined {
  const { foot, top } = pole
  // The flag needs its five bars, and its top must have become a provisional pivot. With a top at
  // 100 and `provisionalAt` at 107, detection waits for bar 107 instead of 105.
  const detected = Math.max(top.index + FLAGS.minFlagBars, top.provisionalAt)
  if (detected >= context.length) return undefined
  const first = fitChannel(context, pole, detected)
  // Before detection there is no flag to end, so both failure states simply mean that nothing is
  // reported.
  if (typeof first === 'string') return undefined

  const { channel, outcome } = followFlag(context, pole, first)
  const edge = (role: 'upper' | 'lower') =>
    lineAlong(role, channel[role], top.index + 1, lastDrawnBar(outcome, context))
  // The direction refers to the context's prices, so it stays bullish in a mirrored one and just
  // the name changes. `firstQuality` scores the channel as it was at detection, and `quality` the
  // last one that fitted.
  return {
    ...outcome,
    pattern: context.isMirrored ? 'bear_flag' : 'bull_flag',
    direction: 'bullish',
    anchors: [foot.index],
    pivots: withRoles([foot, top], ['pole_start', 'pole_end']),
    lines: [{ role: 'pole', from: foot, to: top }, edge('upper'), edge('lower')],
    start: foot.index,
    end: channel.end,
    detected,
    quality: qualityOf(pole, channel),
    firstQuality: qualityOf(pole, first),
  }
}

/** Returns the channel up to the bar `end`, or the state in which a flag ends when those bars make none. */
function fitChannel(context: ScanContext, pole: Pole, end: number): Channel | 'invalidated' | 'expired' {
  const { top, height, length, range } = pole
  const start = top.index + 1
  // One and a half times the pole's length, held between 6 and 20 bars: a pole of 3 bars allows 6,
  // one of 10 allows 15, and one of 15 allows 20.
  const maxBars = Math.min(FLAGS.maxFlagBars, Math.max(FLAGS.minFlagBars + 1, Math.floor(1.5 * length)))
  // This comes before the depth test, so a flag that is both too long and too deep counts as
  // expired.
  if (end - top.index > maxBars || highestIn(context.high, start, end) > top.price + 0.2 * range) return 'expired'
  const lowest = lowestIn(context.low, start, end)
  if (top.price - lowest > FLAGS.maxRetrace * height) return 'invalidated'

  const upper = fitColumn(context.high, start, end)
  const lower = fitColumn(context.low, start, end)
  const middle = Math.floor((start + end) / 2)
  // For a pole of height 10 over 5 bars and a range of 1, each line may slope between -0.8 and
  // 0.05 per bar, the slopes may differ by 0.12, and the channel may be 5 wide at its middle.
  const fits =
    [upper, lower].every(({ slope }) => isBetween(slope, (-0.4 * height) / length, 0.05 * range)) &&
    Math.abs(upper.slope - lower.slope) <= 0.12 * range &&
    valueAt(upper, middle) - valueAt(lower, middle) <= height / 2 &&
    Math.max(upper.residual, lower.residual) <= 1.2 * range
  return fits ? { upper, lower, lowest, end } : 'expired'
}

/** Each bar is judged by the channel of the bars before it, and then becomes part of the channel. */
function followFlag(context: ScanContext, pole: Pole, channel: Channel): { channel: Channel; outcome: Outcome } {
  // The closure reads the variable `channel`, which the loop replaces, so the same call gives
  // different levels after each accepted bar.
  const levelsAt = (index: number) => {
    const breakout = valueAt(channel.upper, index)
    return { breakout, target: breakout + pole.height, invalidation: channel.lowest }
  }
  for (let i = channel.end + 1; i < context.length; i++) {
    // The levels must be taken before the refit below, or the bar would help to draw the line it
    // has to break.
    const levels = levelsAt(i)
    if (context.close[i]! > levels.breakout + SCAN.breakoutBuffer * pole.range) {
      const maxHold = Math.max(15, 2 * (i - pole.foot.index))
      return { channel, outcome: followBreakout(context, i, 1, levels, maxHold) }
    }
    // A close under the earlier lows ends the flag at any depth. A mere wick under them goes to
    // the refit, which may accept it and lower `lowest`.
    const next = context.close[i]! < channel.lowest ? 'invalidated' : fitChannel(context, pole, i)
    if (typeof next === 'string') return { channel, outcome: { state: next, levels, resolved: i } }
    channel = next
  }
  // The loop has accepted the bars up to the last one, so `channel.end` is the context's final bar
  // here.
  return { channel, outcome: { state: 'forming', levels: levelsAt(channel.end) } }
}

/**
 * Steepness and shallowness weigh the same. A slope of 0.85 ranges per bar gives (0.85 - 0.55) /
 * 0.6 = 0.5, and a flag that gives back a quarter of the pole gives 0.25 / 0.5 = 0.5.
 */
function qualityOf({ top, height, length, range }: Pole, { lowest }: Channel): number {
  const steepness = unit((height / length / range - FLAGS.minPoleSlope) / 0.6)
  return 0.5 * steepness + 0.5 * (1 - unit((top.price - lowest) / height / FLAGS.maxRetrace))
}
