/*
 * Judges price moves by the volume behind them, measured against the mean volume of the series or,
 * for the divergence, against the ten bars before. The rules are wrapped in traded, which returns
 * nothing when the mean is 0 or bars are too few, so the rules can divide by the mean and count
 * back from the end. Volume limits pass through scaled before they are compared.
 */
import { highestIn, lowestIn, sumIn } from '#packages/core/indicators/series/spans.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { seriesSlope } from '#analysis/report/series.ts'
import { createFamily, type DetectorSeries, type Finding, type PatternRule } from './DetectedPattern.ts'

const FEWEST_BARS = 10
const SCANNED_BARS = 10
/** A climax is judged by the rise of up to so many bars before it. */
const RISE_BARS = 20
const FEWEST_RISE_BARS = 10

export const detectVolumePatterns = createFamily(
  {
    volume_breakout: traded(20, ({ bars: { length, high, close, volume }, meanVolume }, scaled) => {
      const last = length - 1
      // The last bar is left out of this high, since a close can't exceed the high of its own bar.
      const isBroken = close[last]! > highestIn(high, length - 30, length - 2)
      if (!isBroken || !(volume[last]! > meanVolume * scaled(1.5))) return []
      const values = { ratio: formatFixed(volume[last]! / meanVolume, 1) }
      return [{ position: last, confidence: 75, message: { key: 'analysisData.detector.volumeBreakout', values } }]
    }),
    low_volume_pullback: traded(15, ({ bars: { length, close, volume }, meanVolume }, scaled) => {
      // Ten closes must rise and the five after them fall. That takes 15 bars, the minimum given
      // to traded.
      const isPullback = seriesSlope(close.subarray(-15, -5)) > 0 && seriesSlope(close.subarray(-5)) < 0
      // Five bars with a volume of 300 together, against a mean of 100, give a share of 0.6, shown
      // as 60.
      const share = sumIn(volume, length - 5, length - 1) / 5 / meanVolume
      if (!isPullback || share >= scaled(0.7)) return []
      const values = { pct: formatFixed(share * 100, 0) }
      return [
        { position: length - 1, confidence: 65, message: { key: 'analysisData.detector.volumePullback', values } },
      ]
    }),
    climax_volume_top: traded(FEWEST_BARS, ({ bars, meanVolume }, scaled) => {
      const { length, open, high, close, volume } = bars
      const findings: Finding[] = []
      for (let i = Math.max(FEWEST_RISE_BARS, length - SCANNED_BARS); i < length; i++) {
        const first = Math.max(0, i - RISE_BARS)
        const top = highestIn(high, first, i - 1)
        // If the rise began at a close of 100 and its top is 110, the bar's high must reach 107.8.
        const isAtTop = top > 1.05 * close[first]! && high[i]! >= 0.98 * top
        const upperShadow = high[i]! - Math.max(open[i]!, close[i]!)
        // A bar that closes where it opened has no body, so any upper shadow counts as a
        // rejection.
        const isRejected = upperShadow > 0.5 * Math.abs(close[i]! - open[i]!) || close[i]! < open[i]!
        if (!(volume[i]! > meanVolume * scaled(3)) || !isAtTop || !isRejected) continue
        const values = { ratio: formatFixed(volume[i]! / meanVolume, 1) }
        findings.push({ position: i, confidence: 75, message: { key: 'analysisData.detector.volumeClimax', values } })
      }
      return findings
    }),
    dryup_volume_bottom: traded(FEWEST_BARS, ({ bars: { close, volume }, closedCount, meanVolume }, scaled) => {
      const findings: Finding[] = []
      // A bar that is still forming has had no time to trade its volume.
      for (let i = Math.max(1, closedCount - SCANNED_BARS); i < closedCount; i++) {
        // The fall is read from up to ten closes before the bar, without its own.
        const isFalling = seriesSlope(close.subarray(Math.max(0, i - 10), i)) < 0
        if (!isFalling || !(volume[i]! < meanVolume * scaled(0.3))) continue
        const values = { pct: formatFixed((volume[i]! / meanVolume) * 100, 0) }
        findings.push({ position: i, confidence: 65, message: { key: 'analysisData.detector.volumeDryup', values } })
      }
      return findings
    }),
    volume_price_divergence: traded(20, ({ bars: { length, high, low, volume } }, scaled) => {
      const earlier = [length - 20, length - 11] as const
      const later = [length - 10, length - 1] as const
      // Both spans hold ten bars, so their sums can be compared without taking means.
      if (!(sumIn(volume, ...later) < sumIn(volume, ...earlier) * scaled(0.8))) return []
      const found = { position: length - 1, startPosition: length - 20, confidence: 70 }
      // Highs are tested first: when the range widens both ways, the finding is bearish.
      if (highestIn(high, ...later) > highestIn(high, ...earlier)) {
        return [{ ...found, type: 'bearish', message: { key: 'analysisData.detector.volumeBear' } }]
      }
      return lowestIn(low, ...later) < lowestIn(low, ...earlier)
        ? [{ ...found, type: 'bullish', message: { key: 'analysisData.detector.volumeBull' } }]
        : []
    }),
  },
  FEWEST_BARS,
)

/** Without any volume there is nothing to judge. */
function traded(fewestBars: number, find: PatternRule): PatternRule {
  // A mean that is NaN fails this test too.
  return (series: DetectorSeries, scaled) =>
    series.meanVolume > 0 && series.bars.length >= fewestBars ? find(series, scaled) : []
}
