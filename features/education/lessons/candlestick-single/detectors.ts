// Finds what single candles say by their shape.
import type { Translate } from '#app/i18n/i18n.ts'
import {
  bodySize,
  candleRange,
  isUp,
  lowerShadow,
  priceGuard,
  roundConfidence,
  upperShadow,
  type DetectorCandle,
  type LessonDetector,
} from '#features/education/detection/LessonDetector.ts'

/**
 * The numbers under this key start at 31 here, after the 1 to 30 of the drawings.
 */
const TEXTS = 'eduPanel.svg.candlestickSingle'
/** A long candle is compared with so many, itself among them. */
const MEAN_CANDLES = 20
/** The least body or range that counts, in price units. */
const SIZE_GUARD = 0.001

interface Finding {
  confidence: number
  /** The number of its label among the family's texts. */
  text: number
}

/**
 * Asks the judge about each candle on its own and passes the index for judges that look back. A
 * rejected candle becomes an empty list, which `flatMap` drops. Start and end are the same index,
 * and rounding happens here, so judges return raw confidences.
 */
function findCandles(
  candles: readonly DetectorCandle[],
  t: Translate,
  judge: (candle: DetectorCandle, index: number) => Finding | undefined,
) {
  return candles.flatMap((candle, index) => {
    const finding = judge(candle, index)
    if (!finding) return []
    const confidence = roundConfidence(finding.confidence)
    return { startIndex: index, endIndex: index, confidence, label: t(`${TEXTS}.n${finding.text}`) }
  })
}

export const detectLongCandles: LessonDetector = (candles, t) => {
  const bodies = candles.map(bodySize)
  return findCandles(candles, t, (candle, index) => {
    // The first 19 candles have too few before them for a full window and are never reported.
    if (index < MEAN_CANDLES - 1) return undefined
    // The window ends with the candle itself, so a long body raises its own mean. After 19 bodies
    // of 1, a body of 3 gives a mean of 1.1; it exceeds 2.2 and gets 3 / 3.3, about 0.91.
    const mean = bodies.slice(index + 1 - MEAN_CANDLES, index + 1).reduce((sum, body) => sum + body) / MEAN_CANDLES
    const body = bodies[index]!
    return body > 2 * mean ? { confidence: Math.min(1, body / (3 * mean)), text: isUp(candle) ? 31 : 32 } : undefined
  })
}

export const detectDoji: LessonDetector = (candles, t) =>
  findCandles(candles, t, (candle) => {
    const [body, range, upper, lower] = [
      bodySize(candle),
      candleRange(candle),
      upperShadow(candle),
      lowerShadow(candle),
    ]
    // Also turns away a candle without any range, as 0 >= 0 holds, which keeps the division below
    // from being 0 / 0.
    if (body >= 0.1 * range) return undefined
    const isLongLegged = Math.min(upper, lower) > 0.35 * range
    // A shadow above 70% of the range leaves the other under 30%, so the first three cases exclude
    // each other. With a range of 10, a lower shadow of 7.5 gives 36, shadows of 4.5 and 5 give
    // 38.
    const text = lower > 0.7 * range ? 36 : upper > 0.7 * range ? 37 : isLongLegged ? 38 : 35
    return { confidence: 1 - body / range, text }
  })

export const detectSpinningTop: LessonDetector = (candles, t) => {
  const guard = priceGuard(candles, SIZE_GUARD)
  return findCandles(candles, t, (candle) => {
    const [body, range] = [bodySize(candle), candleRange(candle)]
    const isBalanced = Math.abs(upperShadow(candle) - lowerShadow(candle)) < body
    // Bodies under a tenth of the range belong to `detectDoji`, so no candle gets both labels. A
    // range of 10 with a body of 2 and shadows of 4.5 and 3.5 passes with 0.8.
    if (range < guard || body < 0.1 * range || body >= 0.3 * range || !isBalanced) return undefined
    return { confidence: 1 - body / range, text: 39 }
  })
}

export const detectMarubozu: LessonDetector = (candles, t) => {
  const guard = priceGuard(candles, SIZE_GUARD)
  return findCandles(candles, t, (candle) => {
    const [body, upper, lower] = [bodySize(candle), upperShadow(candle), lowerShadow(candle)]
    // The body is the divisor below, so the guard applies to it and not to the range. With each
    // shadow under 5% of the body, the confidence stays above 0.9.
    if (body < guard || upper >= 0.05 * body || lower >= 0.05 * body) return undefined
    return { confidence: 1 - (upper + lower) / body, text: isUp(candle) ? 40 : 41 }
  })
}
