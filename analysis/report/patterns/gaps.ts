/*
 * Judges the gaps that a series already carries, each rule looking at one gap at a time. Whether a
 * gap has been filled splits the rules: the breakaway and runaway ones accept open gaps, the
 * exhaustion and fill ones filled gaps, and these two place their finding at the filling bar and
 * start it at the gap. Rules on the same side do not exclude each other, so an open gap of 2
 * percent can be both breakaway and runaway.
 */
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { seriesSlope } from '#analysis/report/series.ts'
import {
  createFamily,
  type DetectorSeries,
  type Finding,
  type PatternRule,
  type PatternType,
} from './DetectedPattern.ts'
import type { Gap } from './findGaps.ts'

const FEWEST_BARS = 5
/** Shares of the close before the gap. */
const LARGE_GAP_SIZE = 0.01
const RUNAWAY_SIZE = 0.03
const TREND_BARS = 10

export const detectGapPatterns = createFamily(
  {
    breakaway_gap: eachGap((gap, { bars, meanVolume }) => {
      // A mean volume of zero gives a ratio of 0, which the next check refuses.
      const ratio = meanVolume > 0 ? bars.volume[gap.index]! / meanVolume : 0
      if (!(ratio > 1.5) || gap.filledAt !== undefined || gap.size <= LARGE_GAP_SIZE) return undefined
      const key = gap.isUp ? 'analysisData.detector.gapBreakawayUp' : 'analysisData.detector.gapBreakawayDown'
      const values = { pct: formatFixed(gap.size * 100, 1), ratio: formatFixed(ratio, 1) }
      return { position: gap.index, type: typeOf(gap), confidence: 75, message: { key, values } }
    }),
    runaway_gap: eachGap((gap, { bars }) => {
      if (gap.filledAt !== undefined || gap.size >= RUNAWAY_SIZE) return undefined
      // Takes at most ten closes and stops before the gap, so that the jump itself cannot make the
      // trend. For a gap at bar 4 these are bars 0 to 3.
      const trend = seriesSlope(bars.close.subarray(Math.max(0, gap.index - TREND_BARS), gap.index))
      if (gap.isUp ? trend <= 0 : trend >= 0) return undefined
      const key = gap.isUp ? 'analysisData.detector.gapRunawayUp' : 'analysisData.detector.gapRunawayDown'
      return { position: gap.index, type: typeOf(gap), confidence: 65, message: { key } }
    }),
    exhaustion_gap: eachGap((gap, { bars, meanVolume }) => {
      const isBusy = meanVolume > 0 && bars.volume[gap.index]! > 2 * meanVolume
      if (gap.filledAt === undefined || !isBusy || gap.size <= LARGE_GAP_SIZE) return undefined
      return {
        position: gap.filledAt,
        startPosition: gap.index,
        // The move that ended with the gap has run out.
        type: gap.isUp ? 'bearish' : 'bullish',
        confidence: 70,
        message: { key: 'analysisData.detector.gapExhaustion' },
      }
    }),
    gap_fill: eachGap(({ index, low, high, filledAt }) => {
      if (filledAt === undefined) return undefined
      const key = 'analysisData.detector.gapFillWithNote'
      const message = { key, prices: { low, high }, values: { bars: filledAt - index } }
      return { position: filledAt, startPosition: index, confidence: 55, message }
    }),
  },
  FEWEST_BARS,
)

function eachGap(judge: (gap: Gap, series: DetectorSeries) => Finding | undefined): PatternRule {
  // A refused gap becomes an empty array, which `flatMap` drops.
  return (series) => series.gaps.flatMap((gap) => judge(gap, series) ?? [])
}

function typeOf({ isUp }: Gap): PatternType {
  return isUp ? 'bullish' : 'bearish'
}
