/*
 * Finds straight trends in two ways: through the wide pivots, for single lines and channels, and
 * through slopes of the closes, for a trend that has turned. Lows carry rising lines and highs
 * falling ones. A sign of 1 or -1 turns both directions into the same test for a positive value.
 */
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { pointsSlope, seriesSlope } from '#analysis/report/series.ts'
import { createFamily, type Finding, type PatternRule, type PatternType } from './DetectedPattern.ts'

const FEWEST_BARS = 15
/** Of two lines in a channel, the slopes differ by less than this share. */
const PARALLEL_TOLERANCE = 0.5

/**
 * The sum of the two stretches below, so that both are complete.
 */
const FEWEST_BARS_OF_REVERSAL = 30
const EARLIER_BARS = 20
const RECENT_BARS = 10
/** For each bar, as a share of the price. */
const CLEAR_SLOPE = 0.003

export const detectTrendLinePatterns = createFamily(
  {
    uptrend_line: ({ bars, wide }) => findLine(wide.troughs, bars.low, 1, 'analysisData.detector.trendUptrendLine'),
    downtrend_line: ({ bars, wide }) => findLine(wide.peaks, bars.high, -1, 'analysisData.detector.trendDowntrendLine'),
    ascending_channel: channel(1, 'analysisData.detector.trendAscendingChannel'),
    descending_channel: channel(-1, 'analysisData.detector.trendDescendingChannel'),
    trend_reversal({ bars: { length, close } }) {
      if (length < FEWEST_BARS_OF_REVERSAL) return []
      const price = close[length - 1]!
      const recent = seriesSlope(close.subarray(-RECENT_BARS)) / price
      // Ends where the recent stretch starts: of 50 bars it covers 20 to 39, the recent one 40 to
      // 49. Both slopes are divided by the last close and so share one scale.
      const earlier = seriesSlope(close.subarray(-RECENT_BARS - EARLIER_BARS, -RECENT_BARS)) / price
      const turned = (type: PatternType, key: string): Finding[] => [
        { position: length - 1, type, confidence: 70, message: { key } },
      ]
      if (earlier > CLEAR_SLOPE && recent < -CLEAR_SLOPE) {
        return turned('bearish', 'analysisData.detector.trendReversalDown')
      }
      return earlier < -CLEAR_SLOPE && recent > CLEAR_SLOPE
        ? turned('bullish', 'analysisData.detector.trendReversalUp')
        : []
    },
  },
  FEWEST_BARS,
)

/** The newest two neighbouring pivots between which a line rises (`sign` 1) or falls. */
function findLine(pivots: readonly number[], prices: Column, sign: number, key: string): Finding[] {
  // Goes back from the newest pair until one fits. For a rising line through lows of 10, 12 and 11
  // the pair 12 and 11 is passed over, and 10 to 12 is returned.
  for (let i = pivots.length - 1; i > 0; i--) {
    const [start, end] = [pivots[i - 1]!, pivots[i]!]
    const [from, to] = [prices[start]!, prices[end]!]
    if (sign * (to - from) <= 0) continue
    return [{ position: end, startPosition: start, confidence: 65, message: { key, prices: { from, to } } }]
  }
  return []
}

function channel(sign: number, key: string): PatternRule {
  return ({ bars, wide: { peaks, troughs } }) => {
    if (peaks.length < 2 || troughs.length < 2) return []
    const [upper, lower] = [sign * pointsSlope(peaks, bars.high), sign * pointsSlope(troughs, bars.low)]
    // Both lines must run the wanted way, which also keeps the divisor above zero. Slopes of 0.4
    // and 0.25 differ by 37.5 percent of the upper one and pass; 0.4 and 0.2 do not.
    if (upper <= 0 || lower <= 0 || Math.abs(upper - lower) / upper >= PARALLEL_TOLERANCE) return []
    const startPosition = Math.min(peaks[0]!, troughs[0]!)
    return [{ position: bars.length - 1, startPosition, confidence: 70, message: { key } }]
  }
}
