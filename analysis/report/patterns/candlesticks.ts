/*
 * Recognises candlestick patterns among the newest candles. Each entry of the table is a function
 * that judges one candle together with those before it and returns a confidence, with 0 for no
 * match. `shape` slides this function over the candles in `series.candles` and collects a finding
 * for each match, so one pattern can be found several times. The helpers at the end hold the
 * geometry, and some handle a pattern and its mirror image with the same comparisons.
 */
import { createFamily, type Finding, type PatternRule, type PatternRules, type Scaled } from './DetectedPattern.ts'
import { SCANNED_CANDLES, type CandleShape as Candle } from './candleShapes.ts'

const FEWEST_BARS = 3
/** Shares of a range: below the first a body is a star's, above the second it is a large one. */
const STAR_BODY = 0.3
const LARGE_BODY = 0.5
/** By this share of its neighbour's range, a star may overlap it. */
const STAR_OVERLAP = 0.1

/**
 * An index, so at least five bars must come before the candle.
 */
const FEWEST_BEFORE_HANGING_MAN = 5

/** Returns the confidence, or 0. `c` is the newest candle, then come the ones before it. */
type Shape = (scaled: Scaled, c: Candle, p: Candle, q: Candle, r: Candle | undefined) => number

export const detectCandlestickPatterns = createFamily(
  {
    hammer: shape((scaled, c, p, q) => (isHammer(c, scaled) && q.close > p.close ? 65 : 0)),
    inverted_hammer: shape((scaled, c, p, q) =>
      isInvertedHammer(c, scaled) && !p.isBullish && q.close > p.close ? 60 : 0,
    ),
    bullish_engulfing: shape((_, c, p) =>
      !p.isBullish && c.isBullish && c.open < p.close && c.close > p.open && c.body > p.body ? engulfs(c, p) : 0,
    ),
    bearish_engulfing: shape((_, c, p) =>
      p.isBullish && !c.isBullish && c.open > p.close && c.close < p.open && c.body > p.body ? engulfs(c, p) : 0,
    ),
    morning_star: shapeOfThree((scaled, c, p, q) => (!q.isBullish && c.isBullish && isStar(c, p, q, scaled) ? 80 : 0)),
    evening_star: shapeOfThree((scaled, c, p, q) => (q.isBullish && !c.isBullish && isStar(c, p, q, scaled) ? 80 : 0)),
    doji: shape((scaled, c) => (c.body < scaled(0.1) * c.range && c.range > 0 ? 50 : 0)),
    three_white_soldiers: shapeOfThree((_, c, p, q) => {
      // The shadow passed on is the upper one, as a rising candle should close near its high. The
      // falling counterpart passes the lower one.
      const isRising = [q, p, c].every((candle) => candle.isBullish && isStrong(candle, candle.high - candle.close))
      return isRising && p.close > q.close && c.close > p.close && opensWithin(p, q) && opensWithin(c, p) ? 75 : 0
    }),
    three_black_crows: shapeOfThree((_, c, p, q) => {
      // A candle without a body isn't bullish either, but `isStrong` turns it away.
      const isFalling = [q, p, c].every((candle) => !candle.isBullish && isStrong(candle, candle.close - candle.low))
      return isFalling && p.close < q.close && c.close < p.close && opensWithin(p, q) && opensWithin(c, p) ? 75 : 0
    }),
    hanging_man: shape((scaled, c, p, q, r) =>
      r &&
      c.index >= FEWEST_BEFORE_HANGING_MAN &&
      isHammer(c, scaled) &&
      r.close < q.close &&
      q.close < p.close &&
      p.close < c.close
        ? 65
        : 0,
    ),
    shooting_star: shape((scaled, c, p, q) => (isInvertedHammer(c, scaled) && q.close < p.close ? 65 : 0)),
    dark_cloud_cover: shape((_, c, p) =>
      p.isBullish &&
      !c.isBullish &&
      p.body > 0.4 * p.range &&
      c.open > p.close &&
      c.close < middleOf(p) &&
      c.close > p.open
        ? 70
        : 0,
    ),
    piercing_line: shape((_, c, p) =>
      !p.isBullish &&
      c.isBullish &&
      p.body > 0.4 * p.range &&
      c.open < p.close &&
      c.close > middleOf(p) &&
      c.close < p.open
        ? 70
        : 0,
    ),
    bullish_harami: shape((_, c, p) =>
      !p.isBullish && c.isBullish && p.body > c.body && c.open > p.close && c.close < p.open ? liesWithin(c, p) : 0,
    ),
    bearish_harami: shape((_, c, p) =>
      p.isBullish && !c.isBullish && p.body > c.body && c.open < p.close && c.close > p.open ? liesWithin(c, p) : 0,
    ),
  } satisfies PatternRules,
  FEWEST_BARS,
)

/**
 * All three candles must be among the scanned ones, not just the newest.
 */
function shapeOfThree(judge: Shape): PatternRule {
  return shape(judge, 2)
}

/** `inside` is how many candles before the newest one must be among the scanned ones, too. */
function shape(judge: Shape, inside = 0): PatternRule {
  return ({ candles, bars: { length } }, scaled) => {
    const findings: Finding[] = []
    // With 50 bars, the newest candle of a shape may be bar 40 or later, and for a shape of three
    // bar 42. The earlier candles in the list serve only for comparison.
    const first = Math.max(0, length - SCANNED_CANDLES) + inside
    // Starts at 2 because `judge` needs two candles before the newest. The third can be missing
    // when there are few bars, which is why it may be undefined.
    for (let at = 2; at < candles.length; at++) {
      const candle = candles[at]!
      if (candle.index < first) continue
      const confidence = judge(scaled, candle, candles[at - 1]!, candles[at - 2]!, candles[at - 3])
      if (confidence > 0) findings.push({ position: candle.index, confidence })
    }
    return findings
  }
}

/**
 * With unscaled thresholds, a range of 10 made of a body of 2, a lower shadow of 7.5 and an upper
 * one of 0.5 passes: 7.5 > 4, 0.5 < 0.6 and 2 > 1.
 */
function isHammer({ body, range, upperShadow, lowerShadow }: Candle, scaled: Scaled): boolean {
  return lowerShadow > scaled(2) * body && upperShadow < scaled(0.3) * body && range > 0 && body > scaled(0.1) * range
}

function isInvertedHammer(candle: Candle, scaled: Scaled): boolean {
  // Swapping the shadows turns the candle upside down, while body and range stay the same.
  return isHammer({ ...candle, upperShadow: candle.lowerShadow, lowerShadow: candle.upperShadow }, scaled)
}

/**
 * Only grades a match. The callers have already compared the bodies, and covering the shadows as
 * well earns the higher confidence.
 */
function engulfs(c: Candle, p: Candle): number {
  return c.high >= p.high && c.low <= p.low ? 80 : 75
}

/**
 * Grades like `engulfs`, but here equal highs or lows don't earn the higher confidence.
 */
function liesWithin(c: Candle, p: Candle): number {
  return c.high < p.high && c.low > p.low ? 60 : 55
}

/** A small body beyond a large one, and a large one back past the middle of the first. */
function isStar(c: Candle, p: Candle, q: Candle, scaled: Scaled): boolean {
  // Flips the comparisons for the bearish case. The callers have already made sure that `q` and
  // `c` have opposite directions, while the star `p` may have either.
  const sign = c.isBullish ? 1 : -1
  const hasBodies =
    q.body > scaled(LARGE_BODY) * q.range &&
    p.body < scaled(STAR_BODY) * p.range &&
    c.body > scaled(LARGE_BODY) * c.range
  // After a fall from 110 to 100, the newest candle must close above 105.
  if (!hasBodies || sign * (c.close - middleOf(q)) <= 0) return false
  // The edge of the star's body that faces its neighbours: the top of a star below them, or the
  // bottom of one above them.
  const inner = sign === 1 ? Math.max(p.open, p.close) : Math.min(p.open, p.close)
  const isBeyond = (other: Candle) => {
    const edge = sign === 1 ? Math.min(other.open, other.close) : Math.max(other.open, other.close)
    // If a neighbour's body ends at 100 and its range is 10, a star below it may reach up to 101.
    return sign * (edge - inner) >= -STAR_OVERLAP * other.range
  }
  // Distance from one neighbour is enough.
  return isBeyond(q) || isBeyond(c)
}

/** A clear body that closes near its end. */
function isStrong({ body, range }: Candle, shadow: number): boolean {
  // A body of 6 in a range of 10 allows a shadow of up to 3.
  return shadow <= 0.5 * body && body > 0.3 * range
}

function opensWithin(c: Candle, p: Candle): boolean {
  // Opening exactly on an edge of the body counts as within.
  return c.open >= Math.min(p.open, p.close) && c.open <= Math.max(p.open, p.close)
}

/**
 * The middle of the body, without regard to the shadows.
 */
function middleOf({ open, close }: Candle): number {
  return (open + close) / 2
}
