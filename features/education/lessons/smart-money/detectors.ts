// Finds what the smart-money reading of a chart looks for. Most of it exists once over highs and once under lows, so a
// rule is written for highs and runs a second time on the mirrored candles.
import type { Translate } from '#app/i18n/i18n.ts'
import {
  averageRange,
  bodySize,
  candleRange,
  isUp,
  roundConfidence,
  type DetectorCandle,
  type LessonDetector,
  type LessonPatternMatch,
} from '#features/education/detection/LessonDetector.ts'
import { findSwingHighs, findSwingLows } from '#features/education/detection/swingPoints.ts'

const TEXTS = 'eduPanel.svg.smartMoney'
const SWING_WINDOW = 3
/** A move stands out when its body is so many times the average one, and is sure at the second figure. */
const DISPLACEMENT = { atLeast: 1.5, sure: 2.5 }
const DISPLACEMENT_CANDLES = 10
/** Shares of a price. */
const EQUAL_TOLERANCE = 0.005
/** Of an average candle. On a currency pair all highs of a quarter of an hour lie within the share of a price. */
const EQUAL_RANGE_SHARE = 0.25
const SURE_BREAK = 0.02
/** How far equal highs may lie from the first, in candles. */
const EQUAL_REACH = 9
const DEEP_PULLBACK = { from: 0.618, to: 0.786 }
const RANGE_CANDLES = 20

type Candles = readonly DetectorCandle[]
type Finding = Omit<LessonPatternMatch, 'label'>

interface SwingPoint {
  index: number
  price: number
}

function findSwingPoints(candles: Candles, window = SWING_WINDOW): { highs: SwingPoint[]; lows: SwingPoint[] } {
  return {
    highs: findSwingHighs(candles, window).map((index) => ({ index, price: candles[index]!.high })),
    lows: findSwingLows(candles, window).map((index) => ({ index, price: candles[index]!.low })),
  }
}

/** Turned upside down: the highs are the lows with the other sign. */
const mirrored = (candles: Candles): Candles =>
  candles.map(({ open, high, low, close }) => ({ open: -open, high: -low, low: -high, close: -close }))

function labelled(t: Translate, findings: readonly Finding[], text: number): LessonPatternMatch[] {
  const label = t(`${TEXTS}.n${text}`)
  return findings.map((found) => ({ ...found, confidence: roundConfidence(Math.min(1, found.confidence)), label }))
}

/** Looks over the highs, then under the lows. */
function onBothSides(
  find: (candles: Candles) => readonly Finding[],
  texts: { highs: number; lows: number; fewest: number },
): LessonDetector {
  return (candles, t) => {
    if (candles.length < texts.fewest) return []
    return [...labelled(t, find(candles), texts.highs), ...labelled(t, find(mirrored(candles)), texts.lows)]
  }
}

/** The first later close above a swing high, if there is one. */
function breakAbove(candles: Candles, { index, price }: SwingPoint): Finding[] {
  const end = candles.findIndex(({ close }, at) => at > index && close > price)
  if (end < 0) return []
  const confidence = (candles[end]!.close - price) / (SURE_BREAK * Math.abs(price))
  return [{ startIndex: index, endIndex: end, confidence }]
}

/** The last candle against a move that stands out. */
export const detectOrderBlocks: LessonDetector = (candles, t) =>
  candles.slice(1, -1).flatMap((block, position) => {
    const index = position + 1
    const move = candles[index + 1]!
    const near = candles.slice(Math.max(0, index - DISPLACEMENT_CANDLES), index + 1)
    const usual = near.reduce((sum, candle) => sum + bodySize(candle), 0) / near.length
    if (isUp(move) === isUp(block) || bodySize(move) <= DISPLACEMENT.atLeast * usual) return []
    const confidence = bodySize(move) / (DISPLACEMENT.sure * usual)
    return labelled(t, [{ startIndex: index, endIndex: index + 1, confidence }], isUp(move) ? 22 : 23)
  })

/** Three candles of which the first and the last don't meet. */
export const detectFairValueGaps: LessonDetector = (candles, t) =>
  candles.slice(2).flatMap((last, startIndex) => {
    const first = candles[startIndex]!
    const scale = (candleRange(first) + candleRange(last)) / 2 || 1
    const [up, down] = [last.low - first.high, first.low - last.high]
    if (up <= 0 && down <= 0) return []
    const found = { startIndex, endIndex: startIndex + 2, confidence: Math.max(up, down) / scale }
    return labelled(t, [found], up > 0 ? 24 : 25)
  })

export const detectEqualHighsLows = onBothSides(
  (candles) => {
    const nearest = EQUAL_RANGE_SHARE * averageRange(candles)
    return candles.slice(0, -2).flatMap(({ high, low }, startIndex) => {
      // A suspended share stands still, and nobody has placed a stop there.
      if (high === low) return []
      const tolerance = Math.min(EQUAL_TOLERANCE * Math.abs(high), nearest)
      let [count, endIndex] = [1, startIndex]
      for (let at = startIndex + 1; at <= Math.min(startIndex + EQUAL_REACH, candles.length - 1); at++) {
        if (Math.abs(candles[at]!.high - high) >= tolerance) continue
        count++
        endIndex = at
      }
      return count < 3 ? [] : [{ startIndex, endIndex, confidence: count / 5 }]
    })
  },
  { highs: 26, lows: 27, fewest: 5 },
)

export const detectBreakOfStructure = onBothSides(
  (candles) => findSwingPoints(candles).highs.flatMap((high) => breakAbove(candles, high)),
  { highs: 28, lows: 29, fewest: 10 },
)

/** After falling lows, the first close above the last high. */
function turnUp(candles: Candles): Finding[] {
  const { highs, lows } = findSwingPoints(candles)
  const [high, [before, last]] = [highs.at(-1), lows.slice(-2)]
  return high && before && last && last.price < before.price ? breakAbove(candles, high) : []
}

export const detectChangeOfCharacter: LessonDetector = (candles, t) => {
  if (candles.length < 10) return []
  return [...labelled(t, turnUp(mirrored(candles)), 30), ...labelled(t, turnUp(candles), 31)]
}

export const detectRetracementZone: LessonDetector = (candles, t) => {
  if (candles.length < 10) return []
  const { highs, lows } = findSwingPoints(candles)
  const top = highs.at(-1)
  const start = top && lows.findLast(({ index }) => index < top.index)
  if (!start || top.price <= start.price) return []
  const levelAt = (ratio: number) => top.price - ratio * (top.price - start.price)
  const [upper, lower] = [levelAt(DEEP_PULLBACK.from), levelAt(DEEP_PULLBACK.to)]
  const endIndex = candles.findIndex(({ low }, at) => at > top.index && low >= lower && low <= upper)
  return endIndex < 0 ? [] : labelled(t, [{ startIndex: top.index, endIndex, confidence: 0.75 }], 32)
}

/** In which half of the newest candles' range the last one closes. */
export const detectPremiumDiscount: LessonDetector = (candles, t) => {
  if (candles.length < RANGE_CANDLES) return []
  const newest = candles.slice(-RANGE_CANDLES)
  const top = Math.max(...newest.map(({ high }) => high))
  const bottom = Math.min(...newest.map(({ low }) => low))
  if (top === bottom) return []
  const middle = (top + bottom) / 2
  const distance = newest.at(-1)!.close - middle
  const last = candles.length - 1
  const found = { startIndex: last, endIndex: last, confidence: Math.abs(distance) / (top - middle) }
  return labelled(t, [found], distance > 0 ? 33 : 34)
}

/**
 * A candle beyond a high, a close back below it, and a lower one. The high may equal those just before it. It can't be
 * one of `findSwingPoints`, because no candle after such a point goes beyond it.
 */
export const detectLiquiditySweeps = onBothSides(
  (candles) =>
    candles.slice(3, -3).flatMap(({ high }, position) => {
      const startIndex = position + 3
      const isReference = candles.slice(position, startIndex).every((before) => before.high <= high)
      const [beyond, back, on] = candles.slice(startIndex + 1, startIndex + 4) as [
        DetectorCandle,
        DetectorCandle,
        DetectorCandle,
      ]
      if (!isReference || beyond.high <= high || back.close >= high || on.close >= back.close) return []
      return [{ startIndex, endIndex: startIndex + 3, confidence: 0.7 }]
    }),
  { highs: 35, lows: 36, fewest: 10 },
)

/** Higher highs, a low below the last one, and a lower high. */
export const detectStructureShift = onBothSides(
  (candles) => {
    const { highs, lows } = findSwingPoints(candles)
    if (Math.min(highs.length, lows.length) < 3) return []
    return highs.slice(1, -1).flatMap((top, position) => {
      const [before, after] = [highs[position]!, highs[position + 2]!]
      const lastLow = lows.findLast(({ index }) => index > before.index && index < top.index)
      const nextLow = lows.find(({ index }) => index > top.index)
      const isTop = top.price > before.price && after.price < top.price
      if (!isTop || !lastLow || !nextLow || nextLow.price >= lastLow.price) return []
      return [{ startIndex: top.index, endIndex: nextLow.index, confidence: 0.8 }]
    })
  },
  { highs: 37, lows: 38, fewest: 15 },
)
