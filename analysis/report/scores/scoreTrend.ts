/*
 * Scores the trend of the closes from 0 to 100 out of three parts: the order of the moving
 * averages, the share of them below the price, and the slope of the recent closes. `scoreTrend`
 * reads the latest value of each average once and derives the first two parts from that list.
 * `directionOf` supplies the slope's direction, and the length of the current run decides how much
 * it weighs. `countRun` works on any series and is exported for other scores.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import { AVERAGE_PERIODS } from '#analysis/report/ReportIndicators.ts'
import { difference, lastValue, seriesSlope } from '#analysis/report/series.ts'
import { Notes, type Grade, type ScoreSubject } from './ScoreSubject.ts'

const SLOPE_BARS = 20
/** In percent of the price for each bar. */
const CLEAR_SLOPE = 0.3
const FEWEST_AVERAGES = 3
const LONG_RUN_BARS = 5

export type TrendDirection = 'up' | 'down' | 'sideways'

export interface TrendAnalysis {
  score: number
  direction: TrendDirection
  /** Whether the short averages lie above the long ones. */
  maAlignment: 'bullish' | 'bearish' | 'mixed'
  maAlignmentLabel: string
  priceVsMa: string
  /** For how many bars the closes have gone one way. */
  trendDays: number
  details: string[]
}

const ALIGNMENTS = {
  bullish: {
    label: 'logicUi.engine.label.maBullishAlign',
    detail: 'logicUi.engine.scoring.maAlignBullDetail',
    points: 15,
  },
  bearish: {
    label: 'logicUi.engine.label.maBearishAlign',
    detail: 'logicUi.engine.scoring.maAlignBearDetail',
    points: -15,
  },
  mixed: {
    label: 'logicUi.engine.scoring.maAlignmentMixed',
    detail: 'logicUi.engine.scoring.maIntertwinedDetail',
    points: 0,
  },
}

/** By the share of the averages that lie below the price. */
const PRICE_AGAINST_AVERAGES: Grade[] = [
  { from: 1, label: 'logicUi.engine.scoring.priceVsMaExcellent' },
  { from: 0.75, label: 'logicUi.engine.scoring.priceVsMaStrong' },
  { from: 0.5, label: 'logicUi.engine.label.sentimentNeutral' },
  { from: 0.25, label: 'logicUi.engine.scoring.priceVsMaWeak' },
  { from: 0, label: 'logicUi.engine.scoring.priceVsMaVeryWeak' },
]

export function scoreTrend({ bars: { close }, indicators, wording }: ScoreSubject): TrendAnalysis {
  const notes = new Notes(wording)
  const price = close[close.length - 1]!
  // Averages that have no value yet are dropped here, so the steps below compare and count real
  // numbers only. The order of the periods is kept, which `alignmentOf` needs.
  const averages = AVERAGE_PERIODS.map((period) => lastValue(indicators.averages[period])).filter(Number.isFinite)
  const maAlignment = alignmentOf(averages)
  const alignment = ALIGNMENTS[maAlignment]
  // With too few averages the alignment is mixed by default, which is no finding, so no detail is
  // told.
  if (averages.length >= FEWEST_AVERAGES) notes.add(alignment.detail)

  const below = averages.filter((average) => difference(price, average) > 0).length
  // Without averages a share of 0.5 makes its term in the score 0.
  const share = averages.length > 0 ? below / averages.length : 0.5
  // The last grade starts at 0 and the share is never negative, so there is a grade for every
  // share.
  const priceVsMa = notes.grade(share, PRICE_AGAINST_AVERAGES)!
  notes.add('logicUi.engine.scoring.priceVsMaDetail', { value: priceVsMa })

  const trendDays = countRun(close)
  const direction = directionOf(close)
  const sign = { up: 1, down: -1, sideways: 0 }[direction]
  const isLongRun = trendDays >= LONG_RUN_BARS
  // The weights fill the range exactly: 50 + 15 + 20 + 15 = 100 at best and 0 at worst. Mixed
  // averages with 3 of 4 below the price, rising over a short run, give 50 + 0 + 10 + 10 = 70.
  const score = 50 + alignment.points + (share - 0.5) * 40 + sign * (isLongRun ? 15 : 10)
  return {
    score: clamp(score, 0, 100),
    direction,
    maAlignment,
    maAlignmentLabel: notes.label(alignment.label),
    priceVsMa,
    trendDays,
    details: notes.details,
  }
}

/** For how many moves up to the last one the values have gone the same way. An equal value counts as a rise. */
export function countRun(values: Float64Array): number {
  const isRise = (index: number) => values[index]! >= values[index - 1]!
  let first = values.length
  // Walks back while the moves match the last one, and stops at index 1 because the first value
  // has no move. For 10, 11, 12, 11.5 the result is 1, for 10, 11, 12 it is 2, and for a single
  // value 0.
  while (first > 1 && isRise(first - 1) === isRise(values.length - 1)) first--
  return values.length - first
}

function alignmentOf(averages: number[]): TrendAnalysis['maAlignment'] {
  if (averages.length < FEWEST_AVERAGES) return 'mixed'
  // `slice(1)` shifts the index, so `averages[i]` is the neighbour before `average`. A positive
  // step means that the earlier, shorter average is higher, provided that the periods ascend.
  const steps = averages.slice(1).map((average, i) => difference(averages[i]!, average))
  // Equal neighbours fit both directions, so averages that are all equal come out as bullish,
  // because this test runs first.
  if (steps.every((step) => step >= 0)) return 'bullish'
  return steps.every((step) => step <= 0) ? 'bearish' : 'mixed'
}

function directionOf(close: Float64Array): TrendDirection {
  if (close.length < SLOPE_BARS) return 'sideways'
  const recent = close.subarray(-SLOPE_BARS)
  const mean = recent.reduce((sum, value) => sum + value, 0) / SLOPE_BARS
  // Dividing by the mean makes the slope comparable between prices. Around 200, a rise of 0.8 per
  // bar is 0.4 percent and counts as up, while 0.5 is 0.25 percent and stays sideways.
  const percentPerBar = mean === 0 ? 0 : (seriesSlope(recent) / mean) * 100
  if (percentPerBar > CLEAR_SLOPE) return 'up'
  return percentPerBar < -CLEAR_SLOPE ? 'down' : 'sideways'
}
