// Where support and resistance may lie, by six ways of looking for them.
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { findPeaks, findTroughs } from '#analysis/report/series.ts'
import { clusterPrices } from './clusterPrices.ts'
import { volumeProfileLevelCandidates } from './volumeProfileLevels.ts'

export type LevelType = 'support' | 'resistance'

export interface LevelCandidate {
  price: number
  type: LevelType
  /** The way by which it was found. */
  methods: string[]
  touches: number
}

/**
 * Both the peak and trough search and the Fibonacci search look at this many of the newest bars,
 * and with fewer than `FEWEST_SWING_BARS` they return nothing.
 */
const SWING_BARS = 120
const FEWEST_SWING_BARS = 15
const SWING_HALF_WINDOW = 5
const SWING_TOLERANCE = 0.005

const FIBONACCI_RATIOS = [0.236, 0.382, 0.5, 0.618, 0.786]
const SMALLEST_SWING = 0.02
const SAME_PRICE = 1e-8

/** Round prices lie some 5 % apart, on steps that people count in. */
const ROUND_STEP = 0.05
/**
 * Must run from large to small, since the first step that fits is taken. The 1 at the end makes
 * sure that one does fit.
 */
const ROUND_STEPS = [5, 2, 1]
const ROUND_DIGITS = 12

/** About a month and a quarter of daily bars. */
const PERIODS = [20, 60]

/**
 * The lists are only joined, so one price may come from several ways and appear more than once.
 * The filter drops NaN, infinite, zero and negative prices, whichever way they came from.
 */
export function findLevelCandidates(bars: BarColumns, price: number): LevelCandidate[] {
  return [
    ...peakTroughLevelCandidates(bars),
    ...volumeProfileLevelCandidates(bars, price),
    ...roundPriceLevelCandidates(price),
    ...fibonacciLevelCandidates(bars, price),
    ...movingAverageLevelCandidates(bars, price),
    ...recentExtremeLevelCandidates(bars),
  ].filter((candidate) => Number.isFinite(candidate.price) && candidate.price > 0)
}

/** Prices at which swings have ended, whatever side of the price they lie on now. */
export function peakTroughLevelCandidates({ high, low }: BarColumns): LevelCandidate[] {
  // The pivots are indices into these shortened views, so their prices must be read from the views
  // and not from the full columns.
  const [highs, lows] = [high.subarray(-SWING_BARS), low.subarray(-SWING_BARS)]
  if (highs.length < FEWEST_SWING_BARS) return []
  const merge = (pivots: number[], prices: Column, type: LevelType) =>
    clusterPrices(
      pivots.map((index) => ({ price: prices[index]!, touches: 1 })),
      SWING_TOLERANCE,
    ).map(({ price, touches }) => ({ price, type, methods: ['peakTrough'], touches }))
  return [
    ...merge(findPeaks(highs, SWING_HALF_WINDOW), highs, 'resistance'),
    ...merge(findTroughs(lows, SWING_HALF_WINDOW), lows, 'support'),
  ]
}

/** The next round prices below and above. Many orders wait there. */
export function roundPriceLevelCandidates(price: number): LevelCandidate[] {
  // Written as a negation so that NaN is turned away too, as the logarithm below needs a positive
  // number.
  if (!(price > 0)) return []
  // The power of ten at or below 5 % of the price. For a price of 137 that share is 6.85, so the
  // magnitude is 1 and the step is 5.
  const magnitude = 10 ** Math.floor(Math.log10(price * ROUND_STEP))
  const step = magnitude * ROUND_STEPS.find((count) => count * magnitude <= price * ROUND_STEP)!
  // Cuts off floating-point noise: 3 * 0.1 would otherwise give 0.30000000000000004.
  const roundAt = (count: number) => Number((count * step).toPrecision(ROUND_DIGITS))
  // A price that is itself round is skipped on both sides: 137 gives 135 and 140, but 135 gives
  // 130 and 140.
  return [
    { price: roundAt(Math.ceil(price / step) - 1), type: 'support', methods: ['roundPrice'], touches: 1 },
    { price: roundAt(Math.floor(price / step) + 1), type: 'resistance', methods: ['roundPrice'], touches: 1 },
  ]
}

/** Retracements between the last peak and the last trough, or between the extremes when these are hardly apart. */
export function fibonacciLevelCandidates({ high, low }: BarColumns, price: number): LevelCandidate[] {
  const [highs, lows] = [high.subarray(-SWING_BARS), low.subarray(-SWING_BARS)]
  if (highs.length < FEWEST_SWING_BARS) return []
  const peak = findPeaks(highs, SWING_HALF_WINDOW).at(-1)
  const trough = findTroughs(lows, SWING_HALF_WINDOW).at(-1)
  let [top, bottom] = [NaN, NaN]
  if (peak !== undefined && trough !== undefined) [top, bottom] = [highs[peak]!, lows[trough]!]
  // The negation also holds for NaN, so the extremes step in both when a pivot is missing and when
  // the two are less than 2 % apart.
  if (!(Math.abs(top - bottom) / Math.abs(top) >= SMALLEST_SWING)) {
    ;[top, bottom] = [highestIn(highs, 0, highs.length), lowestIn(lows, 0, lows.length)]
  }
  // The last peak can lie well below the last trough, as they need not belong to the same swing.
  // Then there is nothing to retrace.
  if (!(top > bottom)) return []
  // Measured down from the top, whichever end came first: between 110 and 100, the ratio 0.382
  // gives 106.18.
  return FIBONACCI_RATIOS.map((ratio) => top - (top - bottom) * ratio)
    .filter((level) => Math.abs(level - price) > SAME_PRICE * price)
    .map((level) => ({ price: level, type: sideOf(level, price), methods: ['fibonacci'], touches: 1 }))
}

function movingAverageLevelCandidates({ length, close }: BarColumns, price: number): LevelCandidate[] {
  // A period longer than the data is left out, not averaged over fewer bars.
  return PERIODS.filter((period) => length >= period).map((period) => {
    let sum = 0
    for (let i = length - period; i < length; i++) sum += close[i]!
    const average = sum / period
    return { price: average, type: sideOf(average, price), methods: ['movingAverage'], touches: 1 }
  })
}

function recentExtremeLevelCandidates({ length, high, low }: BarColumns): LevelCandidate[] {
  // The type follows from the extreme and not from the side of the price. Both periods give the
  // same price twice if the extreme lies in the shorter one.
  return PERIODS.filter((period) => length >= period).flatMap((period): LevelCandidate[] => [
    { price: highestIn(high, length - period, length), type: 'resistance', methods: ['recentExtreme'], touches: 1 },
    { price: lowestIn(low, length - period, length), type: 'support', methods: ['recentExtreme'], touches: 1 },
  ])
}

/**
 * A level exactly at the price counts as resistance.
 */
export function sideOf(level: number, price: number): LevelType {
  return level < price ? 'support' : 'resistance'
}
