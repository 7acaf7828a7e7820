// Finds the patterns in which a trend rests and goes on. Swings and slopes are taken in short windows, which rarely hold
// three swings of each side, so the lessons whose drawings are longer also ask the pattern engine.
import type { Translate } from '#app/i18n/i18n.ts'
import { detectPatterns } from '#analysis/patterns/recognizePatterns.ts'
import {
  averageRange,
  bodySize,
  type DetectorCandle,
  type LessonDetector,
  type LessonPatternMatch,
} from '#features/education/detection/LessonDetector.ts'
import { findSwingHighs, findSwingLows } from '#features/education/detection/swingPoints.ts'
import type { PatternId } from '#packages/core/analysis/patternVocabulary.ts'
import { createBarColumns } from '#packages/core/bars/BarColumns.ts'

/**
 * A finding's number completes the key, so 29 becomes eduPanel.svg.continuationPattern.n29.
 */
const TEXTS = 'eduPanel.svg.continuationPattern'
/** The engine needs so many. */
const MIN_ENGINE_CANDLES = 16
const SWING_RADIUS = 2
/**
 * Asked of highs and lows separately, so a window with five highs and two lows has no slopes.
 */
const MIN_SWINGS = 3

type Candles = readonly DetectorCandle[]

interface Finding {
  confidence: number
  /** The number of its label among the family's texts. */
  text: number
}

/**
 * Judges divide by `range` or scale their limits with it, so that the same rules fit cheap and
 * costly instruments; the fallback of 1 keeps those divisions finite.
 */
interface Window {
  candles: Candles
  /** How far its average candle reaches, or 1 where none reaches anywhere. */
  range: number
}

/** The least-squares slope, for one step of the list. */
export function linearSlope(values: readonly number[]): number {
  // Distances are taken from the middle position and the mean value. For 1, 3, 5 these are 1 and
  // 3, so rise is 2 + 0 + 2 = 4, run is 1 + 0 + 1 = 2, and the slope is 2.
  const middle = (values.length - 1) / 2
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length
  let [rise, run] = [0, 0]
  for (const [index, value] of values.entries()) {
    rise += (index - middle) * (value - mean)
    run += (index - middle) ** 2
  }
  // Run stays 0 for a single value and for an empty list, where the unused mean is NaN, so both
  // give a level line.
  return run === 0 ? 0 : rise / run
}

/**
 * Turns a length into an inclusive end index. Confidence passes unchanged, so each judge sets its
 * own cap.
 */
function labelled(t: Translate, start: number, length: number, { confidence, text }: Finding): LessonPatternMatch {
  return { startIndex: start, endIndex: start + length - 1, confidence, label: t(`${TEXTS}.n${text}`) }
}

/** Judges windows of `length` candles, which begin `step` apart. */
function findWindows(
  candles: Candles,
  t: Translate,
  { length, step }: { length: number; step: number },
  judge: (window: Window) => readonly Finding[],
): LessonPatternMatch[] {
  const matches: LessonPatternMatch[] = []
  // Only full windows are judged: 22 candles with length 15 and step 5 give starts 0 and 5, and
  // the last two candles are in neither. Windows overlap when the step is shorter than the length,
  // so one pattern may be reported several times.
  for (let start = 0; start + length <= candles.length; start += step) {
    const window = candles.slice(start, start + length)
    const findings = judge({ candles: window, range: averageRange(window) || 1 })
    matches.push(...findings.map((finding) => labelled(t, start, length, finding)))
  }
  return matches
}

/** The slopes of the lines over the highs and under the lows. Undefined for a window with too few swings. */
function slopesOf({ candles }: Window): { high: number; low: number } | undefined {
  const [highs, lows] = [findSwingHighs(candles, SWING_RADIUS), findSwingLows(candles, SWING_RADIUS)]
  if (Math.min(highs.length, lows.length) < MIN_SWINGS) return undefined
  // The slope is per swing, not per candle: highs of 10, 11 and 12 give 1 however many candles lie
  // between them.
  return { high: linearSlope(highs.map((i) => candles[i]!.high)), low: linearSlope(lows.map((i) => candles[i]!.low)) }
}

/** The engine's structures of these kinds, under the family's labels. */
function findStructures(
  candles: Candles,
  t: Translate,
  texts: Partial<Record<PatternId, number>>,
): LessonPatternMatch[] {
  if (candles.length < MIN_ENGINE_CANDLES) return []
  const bars = createBarColumns(candles.length)
  // A candle without volume is passed on as NaN, which keeps it apart from a volume of zero.
  for (const [index, { open, high, low, close, volume = NaN }] of candles.entries()) {
    // The position stands in for the time, so that the engine's startT and endT can be used as
    // candle indexes further down.
    bars.time[index] = index
    bars.open[index] = open
    bars.high[index] = high
    bars.low[index] = low
    bars.close[index] = close
    bars.volume[index] = volume
  }
  return detectPatterns(bars, { auto: true, structures: true }).structures.flatMap((structure) => {
    const { pattern, quality, startT, endT } = structure
    // Kinds the caller did not ask for have no number here and are dropped.
    const text = texts[pattern]
    return text === undefined ? [] : labelled(t, startT, endT - startT + 1, { confidence: quality, text })
  })
}

/**
 * Shared by both triangle detectors and the wedge, so a change alters all three.
 */
const TRIANGLE_WINDOW = { length: 15, step: 5 }

export const detectAscendingDescendingTriangle: LessonDetector = (candles, t) => [
  ...findWindows(candles, t, TRIANGLE_WINDOW, (window) => {
    const { range } = window
    // Comparisons with NaN are false, so a window with too few swings gives no finding.
    const { high, low } = slopesOf(window) ?? { high: NaN, low: NaN }
    // With a range of 2, the highs may tilt by less than 0.1 per swing and the lows must climb by
    // more than 0.04. The two cases can overlap: at range 1, slopes of -0.03 and 0.03 satisfy both
    // and give two findings.
    const isAscending = Math.abs(high) < 0.05 * range && low > 0.02 * range
    const isDescending = Math.abs(low) < 0.05 * range && high < -0.02 * range
    return [
      ...(isAscending ? [{ confidence: Math.min(0.9, 0.5 + low / range), text: 29 }] : []),
      ...(isDescending ? [{ confidence: Math.min(0.9, 0.5 + Math.abs(high) / range), text: 30 }] : []),
    ]
  }),
  ...findStructures(candles, t, { ascending_triangle: 29, descending_triangle: 30 }),
]

export const detectSymmetricalTriangle: LessonDetector = (candles, t) => [
  ...findWindows(candles, t, TRIANGLE_WINDOW, (window) => {
    const { range } = window
    const { high, low } = slopesOf(window) ?? { high: NaN, low: NaN }
    // The negation around the whole condition matters: NaN slopes make the inside false and so
    // return nothing, while reversed comparisons would let them through.
    if (!(high < -0.02 * range && low > 0.02 * range)) return []
    // With range 1, slopes of -0.1 and 0.1 give 0.4 + 0.2 = 0.6.
    return [{ confidence: Math.min(0.9, 0.4 + (Math.abs(high) + low) / range), text: 31 }]
  }),
  ...findStructures(candles, t, { symmetrical_triangle: 31 }),
]

/** Three candles of a pole, then five that drift back. The last two candles of the list are never part of it. */
export const detectFlag: LessonDetector = (candles, t) =>
  findWindows(candles.length < 10 ? [] : candles.slice(0, -2), t, { length: 8, step: 1 }, ({ candles: window }) => {
    const [pole, flag] = [window.slice(0, 3), window.slice(3)]
    // Signed, from the first open to the third close: above zero for a rising pole. The sign later
    // sets the direction of the drift and the label.
    const move = pole[2]!.close - pole[0]!.open
    const flagRange = Math.max(...flag.map(({ high }) => high)) - Math.min(...flag.map(({ low }) => low))
    // Uses the middles of the bodies, so that long shadows do not tilt the line.
    const drift = linearSlope(flag.map(({ open, close }) => (open + close) / 2))
    const isPole = Math.abs(move) >= 2 * (averageRange(pole) || 1)
    // After a move of 12, the five candles may span 6 at most and must drift down. A level drift
    // gives a product of 0 and is rejected too.
    if (!isPole || flagRange > 0.5 * Math.abs(move) || drift * Math.sign(move) >= 0) return []
    return [{ confidence: Math.min(0.9, 0.5 + Math.abs(move) / (3 * flagRange)), text: move > 0 ? 32 : 33 }]
  })

export const detectWedge: LessonDetector = (candles, t) => [
  ...findWindows(candles, t, TRIANGLE_WINDOW, (window) => {
    const { high, low } = slopesOf(window) ?? { high: NaN, low: NaN }
    // Both lines rise but the lower one is steeper, so they close in on each other; the falling
    // case mirrors this with a steeper upper line.
    const isRising = high > 0 && low > high
    const isFalling = low < 0 && high < low
    if (!isRising && !isFalling) return []
    // Highs climbing 0.2 and lows 0.5 at range 1 give 0.4 + 0.3 = 0.7.
    return [{ confidence: Math.min(0.85, 0.4 + Math.abs(low - high) / window.range), text: isRising ? 34 : 35 }]
  }),
  ...findStructures(candles, t, { rising_wedge: 34, falling_wedge: 35 }),
]

export const detectRectangle: LessonDetector = (candles, t) => [
  ...findWindows(candles, t, { length: 10, step: 3 }, ({ candles: window }) => {
    const top = Math.max(...window.map(({ high }) => high))
    const bottom = Math.min(...window.map(({ low }) => low))
    const height = top - bottom
    const meanOf = (measure: (candle: DetectorCandle) => number) =>
      window.reduce((sum, candle) => sum + measure(candle), 0) / window.length
    // Measured from the highest high instead of the mean, so a single spike raises the distance of
    // all the other candles.
    const topSpread = Math.sqrt(meanOf(({ high }) => (high - top) ** 2))
    const bottomSpread = Math.sqrt(meanOf(({ low }) => (low - bottom) ** 2))
    // At a height of 10, both spreads must be below 1.5 and the average body below 5. A window
    // without height fails, since 0 is not below 0.
    const isFlat = Math.max(topSpread, bottomSpread) < 0.15 * height && meanOf(bodySize) < 0.5 * height
    return isFlat ? [{ confidence: 0.9, text: 36 }] : []
  }),
  ...findStructures(candles, t, { rectangle: 36, box: 36 }),
]

export const detectCupHandle: LessonDetector = (candles, t) =>
  findWindows(candles, t, { length: 20, step: 5 }, ({ candles: window, range }) => {
    // `to` is not included: the bottom is sought in candles 5 to 11 and the handle in 15 to 19,
    // with the rims at 0 and 14.
    const lowestOf = (from: number, to: number) => Math.min(...window.slice(from, to).map(({ low }) => low))
    const [leftRim, rightRim] = [window[0]!.close, window[14]!.close]
    const depth = (leftRim + rightRim) / 2 - lowestOf(5, 12)
    const handleDip = rightRim - lowestOf(15, 20)
    // At range 2, rims of 100 and 102 over a low of 91 pass: they differ by 2, within 6, and the
    // depth is 101 - 91 = 10, above 4.
    if (Math.abs(leftRim - rightRim) > 3 * range || depth < 2 * range) return []
    // With that depth the handle may dip 5 below the right rim at most. A negative dip means its
    // lows all stayed above the rim, which is no handle either.
    if (handleDip > 0.5 * depth || handleDip < 0) return []
    return [{ confidence: Math.min(0.9, 0.5 + depth / (5 * range)), text: 37 }]
  })

export const detectChannel: LessonDetector = (candles, t) => [
  ...findWindows(candles, t, { length: 12, step: 4 }, (window) => {
    const slopes = slopesOf(window)
    if (!slopes || Math.abs(slopes.high - slopes.low) > 0.1 * window.range) return []
    // The mean slope as a share of the range. Slopes of 0.5 and 0.7 at range 4 differ by less than
    // 0.4 and give 0.6 / 4 = 0.15, a rising channel.
    const middle = (slopes.high + slopes.low) / 2 / window.range
    // Between -0.01 and 0.01, bounds included, the channel counts as level. That label comes from
    // the windows alone, as the engine is asked just for the two sloping kinds.
    return [{ confidence: 0.9, text: middle > 0.01 ? 38 : middle < -0.01 ? 39 : 40 }]
  }),
  ...findStructures(candles, t, { ascending_channel: 38, descending_channel: 39 }),
]
