/*
 * Supplies the numbers that the state machine and the scoring decide on. `computeSeries` must run
 * first, since it derives the averages, the on-balance volume and the volatility that the other
 * functions look up by index. `measureBar` then describes a single bar against its recent past,
 * while the functions for returns, volume and turnover describe a span with both ends included.
 * Missing references mostly yield a neutral value such as 1 or 0, so that gaps in the data do not
 * trigger a signal.
 */
import type { MainForceParams } from '#packages/core/analysis/MainForceResult.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { cumulativeSum, multiply } from '#packages/core/indicators/series/columns.ts'
import { closeDirections, trueRangeSeries } from '#packages/core/indicators/series/prices.ts'
import { trailingMean } from '#packages/core/indicators/series/rolling.ts'
import { countIn, highestIn, lowestIn, meanIn, sumIn } from '#packages/core/indicators/series/spans.ts'
import { clamp } from '#packages/core/math/clamp.ts'

const SHORT_PERIOD = 20
const POSITION_BARS = 60
const RECENT_BARS = 10
/** The true range of an ordinary bar, as a share of its close. The thresholds of returns are written for it. */
const ORDINARY_ATR_PERCENT = 0.02

/** The bars, and the series that are computed from them once. */
export interface MainForceSeries extends BarColumns {
  /**
   * Empty when the caller has no rates.
   */
  turnoverRate: Column
  shortMa: Column
  longMa: Column
  volumeMa: Column
  obv: Column
  atrPercent: Column
}

export interface BarMeasures {
  volumeRatio: number
  /** The close over the short and over the long average. */
  toShortMa: number
  toLongMa: number
  /** Where the close stands in the recent range, from 0 to 1. */
  position: number
  /** The bar's return, scaled to an instrument of ordinary volatility. */
  move: number
  /**
   * The trend of the on-balance volume over the last bars, not its level. It is 0 while there are
   * too few bars.
   */
  obv: number
  isSpike: boolean
  isQuiet: boolean
}

export function computeSeries(given: BarColumns, params: MainForceParams, turnoverRate: Column): MainForceSeries {
  // A volume of NaN becomes 0. `map` makes a new column, so the caller's bars stay as they are.
  const bars = { ...given, volume: given.volume.map((volume) => volume || 0) }
  return {
    ...bars,
    turnoverRate,
    shortMa: trailingMean(bars.close, SHORT_PERIOD),
    longMa: trailingMean(bars.close, params.maPeriod),
    volumeMa: trailingMean(bars.volume, params.volumeMaPeriod),
    obv: onBalanceVolume(bars),
    atrPercent: atrPercentSeries(bars),
  }
}

/**
 * The position is 0.5 in a flat range, which satisfies neither rule for leaving the idle state, as
 * one wants less than 0.35 and the other more than 0.5.
 */
export function measureBar(series: MainForceSeries, index: number): BarMeasures {
  const close = series.close[index]!
  const volumeRatio = ratioOrOne(series.volume[index]!, series.volumeMa[index]!)
  const { high, low } = highLowRange(series, index - POSITION_BARS, index)
  return {
    volumeRatio,
    toShortMa: ratioOrOne(close, series.shortMa[index]!),
    toLongMa: ratioOrOne(close, series.longMa[index]!),
    position: high > low ? (close - low) / (high - low) : 0.5,
    move: returnBetween(series, index - 1, index) / volatilityFactor(series.atrPercent[index]!),
    obv: index < RECENT_BARS ? 0 : obvTrend(series, index - RECENT_BARS, index),
    isSpike: volumeRatio > 1.5 && hasLongShadow(series, index),
    isQuiet: isQuietWindow(series, index),
  }
}

export function highLowRange(bars: BarColumns, first: number, last: number): { high: number; low: number } {
  return { high: highestIn(bars.high, first, last), low: lowestIn(bars.low, first, last) }
}

/**
 * Measured from the close of the first bar, so that bar's own change is not in it: eight bars of
 * 4% each give 1.04^7 - 1, about 0.32. A first close that is 0 or NaN gives 0.
 */
export function returnBetween({ close }: BarColumns, first: number, last: number): number {
  return close[first]! > 0 ? (close[last]! - close[first]!) / close[first]! : 0
}

/** The change of the on-balance volume as a share of all the volume traded, from -1 to 1. */
export function obvTrend({ obv, volume }: MainForceSeries, first: number, last: number): number {
  // Includes the volume of the first bar, whose flow is not in the difference above the line. Ten
  // rising bars of equal volume therefore give 0.9, not 1.
  const traded = sumIn(volume, first, last)
  return traded > 0 ? (obv[last]! - obv[first]!) / traded : 0
}

/**
 * One shadow longer than twice the body is enough, on either side. A bar without any range has
 * none, because 0 is not more than 0.
 */
export function hasLongShadow({ open, high, low, close }: BarColumns, index: number): boolean {
  const top = Math.max(open[index]!, close[index]!)
  const bottom = Math.min(open[index]!, close[index]!)
  return Math.max(high[index]! - top, bottom - low[index]!) > 2 * (top - bottom)
}

/** The mean volume of the bars over that of the bars before them. */
export function relativeVolume(series: MainForceSeries, first: number, last: number): number {
  // The bars before come first, so that a surge is not measured against itself. Only if their mean
  // is 0 or NaN does the moving average within the span step in. Volume of 500 after twenty bars
  // of 1000 gives 0.5.
  const reference = averageVolumeBefore(series, first) || averagePositive(series.volumeMa, first, last)
  return ratioOrOne(meanIn(series.volume, first, last), reference)
}

export function averageTurnoverRate({ turnoverRate }: MainForceSeries, first: number, last: number): number {
  return averagePositive(turnoverRate, first, last)
}

function averageVolumeBefore({ volume }: BarColumns, index: number): number {
  return averagePositive(volume, index - SHORT_PERIOD, index - 1)
}

function averagePositive(values: Column, first: number, last: number): number {
  return meanIn(values, first, last, 0)
}

function onBalanceVolume(bars: BarColumns): Column {
  // A single NaN would spread through the running sum to all later bars, so such a flow counts as
  // 0.
  return cumulativeSum(multiply(closeDirections(bars), bars.volume).map((flow) => flow || 0))
}

function atrPercentSeries(bars: BarColumns): Column {
  // Each range is divided by its own close before averaging, which makes the result independent of
  // the price level.
  const shares = trueRangeSeries(bars).map((range, i) => (bars.close[i]! > 0 ? range / bars.close[i]! : 0))
  return trailingMean(shares, SHORT_PERIOD)
}

/**
 * Returns are divided by this. With an average range of 4% the factor is 2, so a rise of 3% counts
 * as 0.015. The clamp keeps a nearly motionless instrument from turning tiny moves into signals:
 * at 0.5% the factor is 0.4, not 0.25.
 */
function volatilityFactor(atrPercent: number): number {
  return atrPercent > 0 ? clamp(atrPercent / ORDINARY_ATR_PERCENT, 0.4, 2.5) : 1
}

/**
 * Looks at the ten bars before `index` and leaves that bar out, so a breakout on high volume can
 * still follow a quiet window. Four thin bars of ten suffice, or five narrow ones, as the limits
 * themselves do not count.
 */
function isQuietWindow({ high, low, close, volume, volumeMa }: MainForceSeries, index: number): boolean {
  const first = Math.max(0, index - RECENT_BARS)
  const thin = countIn(first, index - 1, (i) => volumeMa[i]! > 0 && volume[i]! < 0.9 * volumeMa[i]!)
  const narrow = countIn(first, index - 1, (i) => close[i]! > 0 && high[i]! - low[i]! < 0.02 * close[i]!)
  return thin / (index - first) > 0.3 || narrow / (index - first) > 0.4
}

/**
 * A reference of 0 or NaN gives 1, which reads as "just average".
 */
function ratioOrOne(value: number, reference: number): number {
  return reference > 0 ? value / reference : 1
}
