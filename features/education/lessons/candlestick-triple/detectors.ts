// Finds the patterns of three and more neighbouring candles.
import type { Translate } from '#app/i18n/i18n.ts'
import {
  bodyBottom,
  bodySize,
  bodyTop,
  candleRange,
  isDown,
  isUp,
  priceGuard,
  type DetectorCandle,
  type LessonDetector,
  type LessonPatternMatch,
} from '#features/education/detection/LessonDetector.ts'

const TEXTS = 'eduPanel.svg.candlestickTriple'
/**
 * Handed to priceGuard, whose result is added to the star's body in detectStars, so that a star
 * without a body does not by itself make the divisor zero.
 */
const STAR_GUARD = 0.01
/**
 * At most five smaller candles may follow the first, so a match spans seven candles at the most.
 */
const MAX_SHRINKING = 5

interface Finding {
  confidence: number
  /** The number of its label among the family's texts. */
  text: number
}

/** Where a confidence divides by it, a candle without range counts as 1. */
const rangeOf = (candle: DetectorCandle) => candleRange(candle) || 1
const bodyShare = (candle: DetectorCandle) => bodySize(candle) / rangeOf(candle)
/** A flat candle is opposite to nothing. */
const areOpposite = (a: DetectorCandle, b: DetectorCandle) => (isUp(a) && isDown(b)) || (isDown(a) && isUp(b))

/**
 * Both indexes belong to the match. The cap is needed because judges add fixed amounts to their
 * shares and can pass 1.
 */
function matchOf(
  t: Translate,
  startIndex: number,
  endIndex: number,
  { confidence, text }: Finding,
): LessonPatternMatch {
  return { startIndex, endIndex, confidence: Math.min(1, confidence), label: t(`${TEXTS}.n${text}`) }
}

/** Judges every window of so many neighbours. */
function findWindows(
  candles: readonly DetectorCandle[],
  t: Translate,
  length: number,
  judge: (...window: DetectorCandle[]) => Finding | undefined,
): LessonPatternMatch[] {
  // Leaves one entry for each possible start: ten candles and a length of 3 give starts 0 to 7,
  // and a list shorter than the window gives none.
  return candles.slice(length - 1).flatMap((_, start) => {
    // The judge gets exactly `length` candles, which its `!` marks rely on.
    const finding = judge(...candles.slice(start, start + length))
    return finding ? matchOf(t, start, start + length - 1, finding) : []
  })
}

export const detectStars: LessonDetector = (candles, t) => {
  const guard = priceGuard(candles, STAR_GUARD)
  return findWindows(candles, t, 3, (first, star, last) => {
    // With neighbouring bodies of 8 and 6, the star's body may be 1.8 at most.
    const isSmall = bodySize(star!) <= 0.3 * Math.min(bodySize(first!), bodySize(last!))
    const areStrong = [first!, last!].every((candle) => bodySize(candle) >= 0.4 * candleRange(candle))
    if (!isSmall || !areStrong || !areOpposite(first!, last!)) return undefined
    // Bodies of 8, 0.5 and 8 give about 16 / 0.5 * 0.05 = 1.6 under a tiny guard, which matchOf
    // cuts to 1.
    const confidence = ((bodySize(first!) + bodySize(last!)) / (bodySize(star!) + guard)) * 0.05
    return { confidence, text: isDown(first!) ? 5 : 6 }
  })
}

export const detectSoldiersCrows: LessonDetector = (candles, t) =>
  findWindows(candles, t, 3, (...three) => {
    const steps = [
      [three[0]!, three[1]!],
      [three[1]!, three[2]!],
    ] as const
    // Each close must pass the one before it, while an open may equal the one before it.
    const isRising = three.every(isUp) && steps.every(([a, b]) => b.close > a.close && b.open >= a.open)
    const isFalling = three.every(isDown) && steps.every(([a, b]) => b.close < a.close && b.open <= a.open)
    if (!isRising && !isFalling) return undefined
    const sumOf = (measure: (candle: DetectorCandle) => number) => three.reduce((sum, one) => sum + measure(one), 0)
    // Bodies of 4, 3.5 and 3.5 in ranges of 5, 4.5 and 4.5 give 11 / 14 + 0.2, about 0.99.
    return { confidence: sumOf(bodySize) / (sumOf(candleRange) || 1) + 0.2, text: isRising ? 9 : 10 }
  })

export const detectThreeInside: LessonDetector = (candles, t) =>
  findWindows(candles, t, 3, (first, inner, last) => {
    // Edges may touch, but a body of equal size does not count as inside.
    const isInside =
      bodyTop(inner!) <= bodyTop(first!) &&
      bodyBottom(inner!) >= bodyBottom(first!) &&
      bodySize(inner!) < bodySize(first!)
    if (!isInside || !areOpposite(first!, last!)) return undefined
    // The two candles are opposite by now, so the last close must pass the first open: after a
    // fall from 20 to 12 it has to be above 20.
    const leaves = isUp(last!) ? last!.close > bodyTop(first!) : last!.close < bodyBottom(first!)
    return leaves ? { confidence: bodyShare(first!) * 0.8 + 0.2, text: isDown(first!) ? 15 : 16 } : undefined
  })

export const detectThreeMethods: LessonDetector = (candles, t) =>
  findWindows(candles, t, 5, (...five) => {
    const [first, last] = [five[0]!, five[4]!]
    const areStrong = bodyShare(first) >= 0.5 && bodyShare(last) >= 0.5
    const areAlike = (isUp(first) && isUp(last)) || (isDown(first) && isDown(last))
    // The three middle candles stay within the shadows of the first. A flat one breaks the
    // pattern, being opposite to nothing.
    const isPause = five.slice(1, 4).every((candle) => {
      return candle.high <= first.high && candle.low >= first.low && areOpposite(candle, first)
    })
    if (!areStrong || !areAlike || !isPause) return undefined
    const confidence = (bodySize(first) + bodySize(last)) / (rangeOf(first) + rangeOf(last)) + 0.1
    return { confidence, text: isUp(first) ? 21 : 22 }
  })

export const detectAbandonedBaby: LessonDetector = (candles, t) =>
  findWindows(candles, t, 3, (first, baby, last) => {
    const share = bodyShare(baby!)
    // Whole candles must lie apart, shadows included. A flat first or last candle takes the
    // falling branch and is turned away by areOpposite below.
    const leaves = isUp(first!) ? baby!.low > first!.high : baby!.high < first!.low
    const isLeft = isUp(last!) ? baby!.high < last!.low : baby!.low > last!.high
    if (share > 0.15 || !leaves || !isLeft || !areOpposite(first!, last!)) return undefined
    return { confidence: 0.7 + (1 - share) * 0.3, text: isDown(first!) ? 29 : 30 }
  })

/**
 * A strong candle, then ever smaller ones, then a strong one the other way. Several runs may end in the same turn, which
 * counts once, from where the longest of them begins.
 */
export const detectShrinkingReversal: LessonDetector = (candles, t) => {
  // Holds the index of each turn already reported. Starts are tried from left to right, so the
  // first to claim a turn has the longest run.
  const turns = new Set<number>()
  return candles.slice(3).flatMap((_, start) => {
    const first = candles[start]!
    if (bodyShare(first) < 0.5) return []
    let end = start + 1
    let smallest = bodySize(first)
    // Stops before the list's last candle, so that one is left to be the turn. Bodies of 10, 8, 6
    // and 9 stop at the 9: 8 < 9 and 6 < 7.2, but 9 is not below 5.4.
    while (end < candles.length - 1 && end - start <= MAX_SHRINKING && bodySize(candles[end]!) < 0.9 * smallest) {
      smallest = bodySize(candles[end]!)
      end++
    }
    const last = candles[end]!
    // A distance below 2 means that no smaller candle came in between. The turn is claimed after
    // these checks, so a failed start does not block a later one.
    if (end - start < 2 || bodyShare(last) < 0.4 || !areOpposite(first, last) || turns.has(end)) return []
    turns.add(end)
    const confidence = (bodySize(first) + bodySize(last)) / (rangeOf(first) + rangeOf(last)) + 0.15
    return matchOf(t, start, end, { confidence, text: isDown(first) ? 35 : 36 })
  })
}
