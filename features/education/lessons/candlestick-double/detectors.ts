// Finds the patterns of two neighbouring candles.
import type { Translate } from '#app/i18n/i18n.ts'
import {
  averageRange,
  bodyBottom,
  bodySize,
  bodyTop,
  isDown,
  isUp,
  type DetectorCandle,
  type LessonDetector,
} from '#features/education/detection/LessonDetector.ts'

/**
 * Joined with a finding's number this makes the translation key, so 22 becomes
 * `eduPanel.svg.candlestickDouble.n22`. The detectors number their texts from 22, after the 1 to
 * 21 of the drawings.
 */
const TEXTS = 'eduPanel.svg.candlestickDouble'
/** Highs or lows that lie closer than this share of an average candle count as one level. */
const TWEEZER_TOLERANCE = 0.05
/**
 * The same kind of share, but for two closes, and twice as wide: with an average range of 2,
 * closes must lie less than 0.2 apart, tweezer highs less than 0.1.
 */
const COUNTERATTACK_TOLERANCE = 0.1

interface Finding {
  confidence: number
  /** The number of its label among the family's texts. */
  text: number
}

type JudgePair = (earlier: DetectorCandle, later: DetectorCandle) => readonly Finding[] | Finding | undefined

/**
 * Dropping the first candle makes the index of `later` in the slice the index of `earlier` in the
 * full list. Three candles give the pairs 0-1 and 1-2; fewer than two give none.
 */
function findPairs(candles: readonly DetectorCandle[], t: Translate, judge: JudgePair) {
  return candles.slice(1).flatMap((later, startIndex) => {
    // Brings the three possible answers of a judge to one list: undefined becomes an empty one, a
    // single finding is wrapped, and a list loses its extra level.
    const findings = [judge(candles[startIndex]!, later) ?? []].flat()
    return findings.map(({ confidence, text }) => {
      return { startIndex, endIndex: startIndex + 1, confidence, label: t(`${TEXTS}.n${text}`) }
    })
  })
}

export const detectEngulfing: LessonDetector = (candles, t) =>
  findPairs(candles, t, (earlier, later) => {
    const covers = bodyTop(later) >= bodyTop(earlier) && bodyBottom(later) <= bodyBottom(earlier)
    // Bodies with the same edges pass the test above, so the size must be strictly greater.
    if (!covers || bodySize(later) <= bodySize(earlier)) return undefined
    const text = isDown(earlier) && isUp(later) ? 22 : isUp(earlier) && isDown(later) ? 23 : undefined
    // Confidence grows with the ratio of the bodies: 2 followed by 3 gives 0.9, and from a ratio
    // of 5/3 it stays at 1. The text numbers are never 0, so `&&` stops only the undefined of two
    // candles that don't oppose each other.
    return text && { confidence: Math.min(1, (0.6 * bodySize(later)) / bodySize(earlier)), text }
  })

export const detectDarkCloudPiercing: LessonDetector = (candles, t) =>
  findPairs(candles, t, (earlier, later) => {
    // Half of the body, not of the whole range. After a rise from 12 to 18 with a high of 19, the
    // middle is 15, and a fall from 20 to 14 is a dark cloud. A close at 12 or lower is not.
    const middle = (earlier.open + earlier.close) / 2
    const isDarkCloud =
      isUp(earlier) && isDown(later) && later.open > earlier.high && later.close < middle && later.close > earlier.open
    if (isDarkCloud) return { confidence: 0.7, text: 24 }
    const isPiercing =
      isDown(earlier) && isUp(later) && later.open < earlier.low && later.close > middle && later.close < earlier.open
    return isPiercing ? { confidence: 0.7, text: 25 } : undefined
  })

export const detectTweezers: LessonDetector = (candles, t) => {
  // Measured once over all candles, so every pair is held to the same tolerance. A pair that
  // agrees in both its highs and its lows yields two findings, and the direction of the candles
  // plays no part.
  const tolerance = TWEEZER_TOLERANCE * averageRange(candles)
  return findPairs(candles, t, (earlier, later) => [
    ...(Math.abs(earlier.high - later.high) < tolerance ? [{ confidence: 0.65, text: 26 }] : []),
    ...(Math.abs(earlier.low - later.low) < tolerance ? [{ confidence: 0.65, text: 27 }] : []),
  ])
}

export const detectHarami: LessonDetector = (candles, t) =>
  findPairs(candles, t, (earlier, later) => {
    // The reverse of the test in `detectEngulfing`. Both tests let shared edges through but demand
    // a strict difference in size, so no pair can be both.
    const isInside = bodyTop(later) <= bodyTop(earlier) && bodyBottom(later) >= bodyBottom(earlier)
    if (!isInside || bodySize(later) >= bodySize(earlier)) return undefined
    const text = isDown(earlier) && isUp(later) ? 28 : isUp(earlier) && isDown(later) ? 29 : undefined
    return text && { confidence: 0.6, text }
  })

export const detectCounterattack: LessonDetector = (candles, t) => {
  const tolerance = COUNTERATTACK_TOLERANCE * averageRange(candles)
  return findPairs(candles, t, (earlier, later) => {
    // Only `isUp` is asked, so a candle it rejects counts as the falling one, here and in the
    // choice of text.
    if (isUp(earlier) === isUp(later) || Math.abs(earlier.close - later.close) >= tolerance) return undefined
    return { confidence: 0.55, text: isUp(earlier) ? 31 : 32 }
  })
}
