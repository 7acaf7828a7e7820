// Finds what the volume says about a move. A candle without a volume counts as one on which nothing was traded.
import { isDown, isUp, type DetectorCandle, type LessonDetector } from '#features/education/detection/LessonDetector.ts'
import { findSwingHighs } from '#features/education/detection/swingPoints.ts'

const TEXTS = 'eduPanel.svg.volumeAnalysis'
const WINDOW = 5
/** The first candles of a window make the move, the others the way back. */
const MOVE_CANDLES = 3
/** The move's volumes exceed this share of the window's average. */
const HEAVY_SHARE = 0.8
/** While volume builds up, it may dip by a twentieth. */
const BUILD_UP = { stepAtLeast: 0.95, growthAtLeast: 1.5 }
/** A thin breakout has less than this share of the volume at the old high. */
const THIN_SHARE = 0.8

const volumeOf = ({ volume }: DetectorCandle) => volume ?? 0

/** Judges every window of five neighbours. */
function findWindows(
  text: number,
  confidenceOf: (window: readonly DetectorCandle[]) => number | undefined,
): LessonDetector {
  return (candles, t) => {
    const label = t(`${TEXTS}.n${text}`)
    return candles.slice(WINDOW - 1).flatMap((_, startIndex) => {
      const confidence = confidenceOf(candles.slice(startIndex, startIndex + WINDOW))
      return confidence === undefined ? [] : [{ startIndex, endIndex: startIndex + WINDOW - 1, confidence, label }]
    })
  }
}

/** A move on much volume, and a way back on little. */
function findHeavyMoves(
  text: number,
  confidence: number,
  movesOn: (candle: DetectorCandle) => boolean,
  comesBack: (candle: DetectorCandle) => boolean,
): LessonDetector {
  return findWindows(text, (window) => {
    const average = window.reduce((sum, candle) => sum + volumeOf(candle), 0) / WINDOW
    const isMatch = window.every((candle, index) =>
      index < MOVE_CANDLES
        ? movesOn(candle) && volumeOf(candle) > HEAVY_SHARE * average
        : comesBack(candle) && volumeOf(candle) < average,
    )
    return isMatch ? confidence : undefined
  })
}

export const detectHeavyRiseLightPullback = findHeavyMoves(4, 0.75, isUp, isDown)
export const detectHeavyFallLightRebound = findHeavyMoves(8, 0.7, isDown, isUp)

export const detectVolumeBuildUp = findWindows(17, (window) => {
  const volumes = window.map(volumeOf)
  if (volumes.some((volume, index) => index > 0 && volume <= BUILD_UP.stepAtLeast * volumes[index - 1]!)) {
    return undefined
  }
  const growth = volumes.at(-1)! / (volumes[0]! || 1)
  return growth > BUILD_UP.growthAtLeast ? Math.min(1, 0.3 * growth) : undefined
})

/** A new high on more volume than ever before in the list, or a new low on less. */
export const detectRecordVolumeExtremes: LessonDetector = (candles, t) => {
  if (candles.length < 3) return []
  const labels = { high: t(`${TEXTS}.n11`), low: t(`${TEXTS}.n12`) }
  const before = { high: -Infinity, low: Infinity, most: 0, least: Infinity }
  return candles.flatMap((candle, index) => {
    const { high, low, volume = 0 } = candle
    const place = { startIndex: index, endIndex: index }
    const found = [
      ...(high > before.high && volume > before.most ? [{ ...place, confidence: 0.8, label: labels.high }] : []),
      ...(low < before.low && volume < before.least && volume > 0
        ? [{ ...place, confidence: 0.75, label: labels.low }]
        : []),
    ]
    before.high = Math.max(before.high, high)
    before.low = Math.min(before.low, low)
    before.most = Math.max(before.most, volume)
    // Without a volume, a candle says nothing about how little can be traded.
    before.least = Math.min(before.least, candle.volume ?? Infinity)
    return index === 0 ? [] : found
  })
}

/** A higher swing high on less volume. Each pair of swing highs counts, however far apart. */
export const detectVolumeTopDivergence: LessonDetector = (candles, t) => {
  const label = t(`${TEXTS}.n15`)
  const tops = findSwingHighs(candles, 1).filter((index) => index >= 2 && index < candles.length - 2)
  return tops.flatMap((endIndex, position) =>
    tops.slice(0, position).flatMap((startIndex) => {
      const [first, second] = [candles[startIndex]!, candles[endIndex]!]
      // Not a number, or below zero, when the first top has no volume.
      const fall = 1 - volumeOf(second) / volumeOf(first)
      if (second.high <= first.high || !(fall > 0)) return []
      return [{ startIndex, endIndex, confidence: Math.min(1, 1.5 * fall), label }]
    }),
  )
}

/** A close above the highest high so far, on much less volume than there was at that high. */
export const detectLowVolumeBreakout: LessonDetector = (candles, t) => {
  if (candles.length < WINDOW) return []
  const label = t(`${TEXTS}.n22`)
  let startIndex = 0
  return candles.flatMap((candle, endIndex) => {
    // The candle just before may belong to the breakout already, so it makes no earlier high.
    const earlier = candles[endIndex - 2]
    if (earlier && earlier.high > candles[startIndex]!.high) startIndex = endIndex - 2
    const top = candles[startIndex]!
    const share = volumeOf(candle) / volumeOf(top)
    const isBreakout = endIndex >= 3 && top.high > 0 && candle.close > top.high
    if (!isBreakout || !(share > 0 && share < THIN_SHARE)) return []
    return [{ startIndex, endIndex, confidence: Math.min(1, 1 - share + 0.3), label }]
  })
}
