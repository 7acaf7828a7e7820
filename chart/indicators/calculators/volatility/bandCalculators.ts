import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  addConstant,
  addScaled,
  bandsAround,
  buildColumn,
  cumulativeSum,
  midpoint,
  percentRatio,
  ratio,
  scale,
} from '#packages/core/indicators/series/columns.ts'
import { extremeIndexFrom, priceChannel } from '#packages/core/indicators/series/extremes.ts'
import { atrFromFirstBar, atrFromSecondBar, typicalPrice } from '#packages/core/indicators/series/prices.ts'
import { regressionWithError } from '#packages/core/indicators/series/rescanning.ts'
import { rollingMoments, smaFullWindow } from '#packages/core/indicators/series/rolling.ts'
import { emaSeededWithSmaStrict } from '#packages/core/indicators/series/smoothing.ts'
import { realSpread } from '#packages/core/indicators/spread.ts'

export const bandCalculators: CalculatorGroup = {
  BOLL: calculateBoll,
  ATR: calculateAtr,
  KELTNER: calculateKeltner,
  ENVELOPE: calculateEnvelope,
  PRICECHANNEL: calculatePriceChannel,
  DONCHIAN: calculateDonchian,
  BBW: calculateBbw,
  BBP: calculateBbp,
  STARC: calculateStarc,
  CHANDELIER: calculateChandelier,
  STDERRBANDS: calculateStdErrBands,
  WEEKHIGHLOW: calculateWeekHighLow,
  NADARAYA: calculateNadaraya,
  AVWAP: calculateAvwap,
  MAC: calculateMac,
}

/** Bollinger bands: a simple average and the population deviation of the same closes. */
function calculateBoll(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { mean, deviation } = rollingMoments(bars.close, periodParam(params.period, 20))
  return toResult('BOLL', { middle: mean, ...bandsAround(mean, deviation, paramOrDefault(params.stdDev, 2)) })
}

/** Wilder's average true range. It leaves the first bar out, and so starts at bar `period`. */
function calculateAtr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('ATR', { atr: atrFromSecondBar(bars, periodParam(params.period, 14)) })
}

/** Keltner channel: an exponential average with bands of Wilder's true range, the first bar counted. */
function calculateKeltner(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  const middle = emaSeededWithSmaStrict(bars.close, period)
  const { upper, lower } = bandsAround(middle, atrFromFirstBar(bars, period), paramOrDefault(params.multiplier, 1.5))
  return toResult('KELTNER', { upper, middle, lower })
}

/** Two lines a fixed percentage from a simple average, which is not drawn itself. */
function calculateEnvelope(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const mean = smaFullWindow(bars.close, periodParam(params.period, 20))
  return toResult('ENVELOPE', bandsAround(mean, mean, paramOrDefault(params.percent, 2.5) / 100))
}

/** The Donchian channel with its middle series named "mid". */
function calculatePriceChannel(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('PRICECHANNEL', {})
  const { upper, lower } = priceChannel(bars, periodParam(params.period, 20))
  return toResult('PRICECHANNEL', { upper, mid: midpoint(upper, lower), lower })
}

/** The highest high, the lowest low and their middle. */
function calculateDonchian(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { upper, lower } = priceChannel(bars, periodParam(params.period, 20))
  return toResult('DONCHIAN', { upper, middle: midpoint(upper, lower), lower })
}

/** The width of the Bollinger bands in percent of their middle. */
function calculateBbw(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { mean, deviation } = rollingMoments(bars.close, periodParam(params.period, 20))
  return toResult('BBW', { bbw: percentRatio(scale(deviation, 2 * paramOrDefault(params.stdDev, 2)), mean) })
}

/** The close's place in the Bollinger bands: 0 on the lower, 1 on the upper, 0.5 where they have no width. */
function calculateBbp(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { distance, deviation } = rollingMoments(bars.close, periodParam(params.period, 20))
  const fromMiddle = ratio(distance, scale(deviation, 2 * paramOrDefault(params.stdDev, 2)), 0)
  return toResult('BBP', { bbp: addConstant(fromMiddle, 0.5) })
}

/** Stoller bands: a simple average with bands of true range. The middle waits for the bands. */
function calculateStarc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('STARC', {})
  const period = periodParam(params.period, 15)
  const mid = smaFullWindow(bars.close, period).fill(NaN, 0, period)
  const { upper, lower } = bandsAround(mid, atrFromSecondBar(bars, period), paramOrDefault(params.multiplier, 1.33))
  return toResult('STARC', { upper, mid, lower })
}

/** Stops that hang some true ranges below the highest high and above the lowest low. */
function calculateChandelier(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('CHANDELIER', {})
  return toResult(
    'CHANDELIER',
    chandelierStops(bars, periodParam(params.period, 22), paramOrDefault(params.multiplier, 3)),
  )
}

export function chandelierStops(bars: BarColumns, period: number, multiplier: number) {
  const { upper, lower } = priceChannel(bars, period)
  const atr = atrFromSecondBar(bars, period)
  return { longStop: addScaled(upper, atr, -multiplier), shortStop: addScaled(lower, atr, multiplier) }
}

/** The regression line's end with bands of its standard error, which needs at least three bars. */
function calculateStdErrBands(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('STDERRBANDS', {})
  const period = periodParam(params.period, 20)
  if (period < 3)
    return toResult('STDERRBANDS', {
      mid: emptyColumn(bars.length),
      upper: emptyColumn(bars.length),
      lower: emptyColumn(bars.length),
    })
  const { line, error } = regressionWithError(bars.close, period, period - 2)
  return toResult('STDERRBANDS', { mid: line, ...bandsAround(line, error, paramOrDefault(params.multiplier, 2)) })
}

/** The 52-week high and low. It counts 252 bars, whatever the timeframe. */
function calculateWeekHighLow(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('WEEKHIGHLOW', {})
  const { upper, lower } = priceChannel(bars, periodParam(params.period, 252))
  return toResult('WEEKHIGHLOW', { high52: upper, low52: lower })
}

const MIN_BANDWIDTH = 0.01
const RADIUS_IN_BANDWIDTHS = 8
const MIN_RADIUS_BARS = 100
const MIN_ATR_PERIOD = 14

/**
 * Nadaraya–Watson envelope. Its bell of weights reaches into later bars too, so recent values change as bars arrive.
 */
function calculateNadaraya(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const bandwidth = Math.max(MIN_BANDWIDTH, paramOrDefault(params.bandwidth, 8))
  const nw = smoothBothWays(bars.close, bandwidth)
  const atr = atrFromSecondBar(bars, Math.max(MIN_ATR_PERIOD, Math.round(bandwidth)))
  return toResult('NADARAYA', { nw, ...bandsAround(nw, atr, paramOrDefault(params.multiplier, 3)) })
}

function smoothBothWays(values: Column, bandwidth: number): Column {
  const radius = Math.floor(Math.min(values.length, Math.max(RADIUS_IN_BANDWIDTHS * bandwidth, MIN_RADIUS_BARS)))
  const weights = buildColumn(radius + 1, (distance) => Math.exp(-0.5 * (distance / bandwidth) ** 2))
  const weightWithin = cumulativeSum(weights)
  const smoothed = new Float64Array(values.length)
  for (let i = 0; i < values.length; i++) {
    const before = Math.min(radius, i)
    const after = Math.min(radius, values.length - 1 - i)
    // Both sides count the bar's own weight of 1.
    const totalWeight = weightWithin[before]! + weightWithin[after]! - 1
    smoothed[i] = values[i]! + weightedDistances(values, weights, i, before, after) / totalWeight
  }
  return smoothed
}

function weightedDistances(values: Column, weights: Column, i: number, before: number, after: number): number {
  const base = values[i]!
  const paired = Math.min(before, after)
  let sum = 0
  for (let step = 1; step <= paired; step++) sum += weights[step]! * (values[i - step]! + values[i + step]! - 2 * base)
  for (let step = paired + 1; step <= before; step++) sum += weights[step]! * (values[i - step]! - base)
  for (let step = paired + 1; step <= after; step++) sum += weights[step]! * (values[i + step]! - base)
  return sum
}

/** The swing that anchors the line is sought from this share of the bars on. */
const SWING_SEARCH_START = 0.67

/**
 * VWAP from an anchor bar, which moves as bars arrive. A bar without volume weighs 1; `stdDevBands` counts the pairs of
 * bands and does not scale them.
 */
function calculateAvwap(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const price = typicalPrice(bars)
  const avwap = emptyColumn(bars.length)
  const deviation = emptyColumn(bars.length)
  // West's update: it sums squared distances from the moving mean, where squared prices would lose the cents.
  let totalWeight = 0
  let mean = 0
  let squares = 0
  for (let i = findAnchor(bars, params); i < bars.length; i++) {
    const weight = bars.volume[i] || 1
    const distance = price[i]! - mean
    const share = weight / (totalWeight + weight)
    squares += totalWeight * share * distance * distance
    totalWeight += weight
    mean += share * distance
    avwap[i] = mean
    deviation[i] = realSpread(Math.sqrt(squares / totalWeight), mean)
  }
  const pairCount = paramOrDefault(params.stdDevBands, 2)
  const inner = bandsAround(avwap, deviation, pairCount > 0 ? 1 : NaN)
  const outer = bandsAround(avwap, deviation, pairCount >= 2 ? 2 : NaN)
  return toResult('AVWAP', {
    avwap,
    upper1: inner.upper,
    lower1: inner.lower,
    upper2: outer.upper,
    lower2: outer.lower,
  })
}

/** A given bar, else the busiest of the last `lookback`, else the recent extreme further from the last close. */
function findAnchor({ length, high, low, close, volume }: BarColumns, params: CalculatorParams): number {
  const anchorBars = periodParam(params.anchorBars, 0, 0)
  if (anchorBars > 0 && anchorBars < length) return length - 1 - anchorBars

  const lookback = periodParam(params.lookback, 60, 0)
  if (lookback > 0)
    return extremeIndexFrom(
      volume.map((traded) => traded || 0),
      Math.max(0, length - lookback),
      'high',
    )

  const first = Math.floor(SWING_SEARCH_START * length)
  const highAt = extremeIndexFrom(high, first, 'high')
  const lowAt = extremeIndexFrom(low, first, 'low')
  const lastClose = close[length - 1]!
  return Math.abs(high[highAt]! - lastClose) > Math.abs(lastClose - low[lowAt]!) ? highAt : lowAt
}

/** Moving-average channel: a simple average and two lines `offset` percent from it. */
function calculateMac(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('MAC', {})
  const mid = smaFullWindow(bars.close, periodParam(params.period, 20))
  const { upper, lower } = bandsAround(mid, mid, paramOrDefault(params.offset, 2) / 100)
  return toResult('MAC', { upper, mid, lower })
}
