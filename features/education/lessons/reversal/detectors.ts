// Finds the patterns that end a trend. Thresholds are multiples of how far an average candle reaches.
import type { Translate } from '#app/i18n/i18n.ts'
import {
  averageRange,
  priceGuard,
  roundConfidence,
  type DetectorCandle,
  type LessonDetector,
  type LessonPatternMatch,
} from '#features/education/detection/LessonDetector.ts'
import { findSwingHighs, findSwingLows } from '#features/education/detection/swingPoints.ts'

const TEXTS = 'eduPanel.svg.reversalPattern'
/** Roundings and diamonds are looked for in windows of this many candles. */
const WINDOW = 20
/**
 * Less than WINDOW, so windows overlap and one long pattern may be reported by several of them.
 */
const WINDOW_STEP = 5
/**
 * Counts the candles between the two gaps, including the one that opened the first gap.
 */
const MAX_ISLAND_CANDLES = 11
const DIAMOND_GUARD = 0.001

type Candles = readonly DetectorCandle[]

/**
 * An empty list gives NaN, so the callers pass slices that hold at least one value.
 */
const meanOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
const lowestBetween = (candles: Candles, from: number, to: number) =>
  Math.min(...candles.slice(from + 1, to).map(({ low }) => low))

/** Too few candles hold no pattern, and neither do candles without any range. */
const unitOf = (candles: Candles, fewest: number) => (candles.length < fewest ? 0 : averageRange(candles))

/**
 * Caps the confidence at 1 before rounding, because several formulas below grow without limit with
 * the size of the pattern. There is no floor: the thresholds of the detectors keep the values
 * above zero.
 */
function matchOf(
  t: Translate,
  startIndex: number,
  endIndex: number,
  confidence: number,
  text: number,
): LessonPatternMatch {
  return {
    startIndex,
    endIndex,
    confidence: roundConfidence(Math.min(1, confidence)),
    label: t(`${TEXTS}.n${text}`),
  }
}

/**
 * Takes three swing highs in a row as shoulder, head and shoulder. The head must rise half a unit
 * above the higher shoulder, and the shoulders may differ by 1.5 units. With a unit of 2,
 * shoulders at 100 and 101 and a head at 104, the rise is 3 and the confidence 1.5 × 0.3 + 0.4 =
 * 0.85.
 */
export const detectHeadShouldersTop: LessonDetector = (candles, t) => {
  const unit = unitOf(candles, 30)
  if (unit === 0) return []
  const swings = findSwingHighs(candles, 5)
  // slice(2) shifts the index, so `index` points at the first of the three swings while `c` is the
  // third.
  return swings.slice(2).flatMap((c, index) => {
    const [a, b] = [swings[index]!, swings[index + 1]!]
    const [left, head, right] = [candles[a]!.high, candles[b]!.high, candles[c]!.high]
    const rise = head - Math.max(left, right)
    if (rise <= 0 || Math.abs(left - right) > 1.5 * unit || rise < 0.5 * unit) return []
    return matchOf(t, a, c, (rise / unit) * 0.3 + 0.4, 35)
  })
}

export const detectDoubleTop: LessonDetector = (candles, t) => {
  const unit = unitOf(candles, 20)
  if (unit === 0) return []
  const swings = findSwingHighs(candles, 4)
  return swings.slice(1).flatMap((b, index) => {
    const a = swings[index]!
    const [first, second] = [candles[a]!.high, candles[b]!.high]
    if (b - a < 5 || Math.abs(first - second) > unit) return []
    // Measured from the mean of both tops to the lowest low between them. Tops at 110 and 111, a
    // low of 107 and a unit of 2 give a depth of 3.5 and a confidence of 0.7625 before rounding.
    const depth = (first + second) / 2 - lowestBetween(candles, a, b)
    return depth < 0.8 * unit ? [] : matchOf(t, a, b, 0.5 + (depth / unit) * 0.15, 36)
  })
}

export const detectVBottom: LessonDetector = (candles, t) => {
  const unit = unitOf(candles, 10)
  if (unit === 0) return []
  return findSwingLows(candles, 3).flatMap((k) => {
    const { low } = candles[k]!
    // Reads three candles to either side, so it relies on a swing low found with a window of 3
    // having them.
    const [drop, rise] = [candles[k - 3]!.close - low, candles[k + 3]!.close - low]
    // The smaller leg as a share of the larger. Legs of 4 and 3 give 0.75 and so a confidence of
    // 0.675 before rounding; a perfectly even V gets 0.8.
    const balance = Math.min(drop, rise) / Math.max(drop, rise)
    if (drop < 2 * unit || rise < 2 * unit || balance < 0.5) return []
    return matchOf(t, k - 3, k + 3, balance * 0.5 + 0.3, 37)
  })
}

export const detectTripleTop: LessonDetector = (candles, t) => {
  const unit = unitOf(candles, 25)
  if (unit === 0) return []
  const swings = findSwingHighs(candles, 4)
  return swings.slice(2).flatMap((c, index) => {
    const [a, b] = [swings[index]!, swings[index + 1]!]
    const tops = [a, b, c].map((position) => candles[position]!.high)
    const spread = Math.max(...tops) - Math.min(...tops)
    if (c - a < 10 || spread > 1.5 * unit) return []
    const level = meanOf(tops)
    // The higher of the two troughs counts, so both have to be at least half a unit deep.
    const depth = level - Math.max(lowestBetween(candles, a, b), lowestBetween(candles, b, c))
    return depth < 0.5 * unit ? [] : matchOf(t, a, c, 0.6 + (1 - spread / unit) * 0.3, 38)
  })
}

export const detectRoundingTurn: LessonDetector = (candles, t) =>
  windowsOf(candles).flatMap(({ start, window }) => {
    // Each window is measured by its own average range, not by that of all candles.
    const unit = averageRange(window)
    const closes = window.map(({ close }) => close)
    // Changing the sign turns a trough into a peak, so one rule finds both: text 39 goes with a
    // bottom, 40 with a top.
    const turns = [
      { text: 39, sign: -1 },
      { text: 40, sign: 1 },
    ]
    return turns.flatMap(({ text, sign }) => {
      const values = closes.map((close) => sign * close)
      const peak = values.indexOf(Math.max(...values))
      // The peak must lie in the middle of the window, at positions 6 to 14, so that it has a
      // flank on both sides and the five closes around it exist.
      if (peak <= 5 || peak >= 15) return []
      const middle = meanOf(values.slice(peak - 2, peak + 3))
      // How far the five closes around the peak stand above the first five and the last five. With
      // 6 and 4 the balance is 0.67 and the confidence 0.7.
      const [left, right] = [middle - meanOf(values.slice(0, 5)), middle - meanOf(values.slice(15))]
      const balance = Math.min(left, right) / Math.max(left, right)
      if (left <= unit || right <= unit || balance <= 0.5) return []
      return matchOf(t, start, start + WINDOW - 1, balance * 0.6 + 0.3, text)
    })
  })

export const detectIslandReversal: LessonDetector = (candles, t) =>
  candles.slice(0, Math.max(0, candles.length - 2)).flatMap((candle, n) => {
    // The first candle has none before it and can't open a gap.
    const before = candles[n - 1]
    if (!before || candles.length < 5) return []
    const [gapUp, gapDown] = [candle.low > before.high, candle.high < before.low]
    if (!gapUp && !gapDown) return []
    const last = Math.min(n + MAX_ISLAND_CANDLES, candles.length - 1)
    for (let m = n + 1; m <= last; m++) {
      const [now, previous] = [candles[m]!, candles[m - 1]!]
      // The second gap must run against the first. It lies between neighbouring candles and need
      // not be at the same price.
      const isClosed = gapUp ? now.high < previous.low : now.low > previous.high
      // The first such gap ends the search. An island of one candle gets 0.9, one of three candles
      // 0.7.
      if (isClosed) return matchOf(t, n, m, 0.6 + 0.3 / (m - n), gapUp ? 41 : 42)
    }
    return []
  })

export const detectDiamond: LessonDetector = (candles, t) => {
  // Added to both divisors below, since the mean move at the start or at the end may be 0.
  const guard = priceGuard(candles, DIAMOND_GUARD)
  return windowsOf(candles).flatMap(({ start, window }) => {
    const [early1, late1] = movesOf(window.slice(0, 10))
    const [early2, late2] = movesOf(window.slice(10))
    // Moves must grow by more than 30% within the first half and shrink by more than 20% within
    // the second.
    if (late1 <= 1.3 * early1 || late2 >= 0.8 * early2) return []
    const confidence = 0.5 + (late1 / (early1 + guard)) * 0.1 + (early2 / (late2 + guard)) * 0.1
    return matchOf(t, start, start + WINDOW - 1, confidence, 43)
  })
}

/** The mean moves from close to close at the beginning and at the end of half a diamond. */
function movesOf(half: Candles): [early: number, late: number] {
  // Ten candles give nine moves, of which the fifth is left out of both means.
  const moves = half.slice(1).map(({ close }, index) => Math.abs(close - half[index]!.close))
  return [meanOf(moves.slice(0, 4)), meanOf(moves.slice(-4))]
}

function windowsOf(candles: Candles): { start: number; window: Candles }[] {
  // 19 candles give no window, 20 give one, and 33 give three, starting at 0, 5 and 10. Up to four
  // of the newest candles can lie beyond the last window.
  const count = Math.max(0, Math.floor((candles.length - WINDOW) / WINDOW_STEP) + 1)
  return Array.from({ length: count }, (_, index) => {
    const start = index * WINDOW_STEP
    return { start, window: candles.slice(start, start + WINDOW) }
  })
}
