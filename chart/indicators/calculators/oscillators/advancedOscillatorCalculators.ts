import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  absolute,
  add,
  addConstant,
  bandsAround,
  buildColumn,
  change,
  delay,
  midpoint,
  percentRatio,
  rateOfChange,
  ratio,
  scale,
  subtract,
} from '#packages/core/indicators/series/columns.ts'
import { channelWidth, priceChannel, seriesStochastic } from '#packages/core/indicators/series/extremes.ts'
import { barRange, medianPrice, trueRangeFromSecondBar, typicalPrice } from '#packages/core/indicators/series/prices.ts'
import { cciSeries } from '#packages/core/indicators/series/rescanning.ts'
import { rollingMoments, rollingSum, smaFullWindow } from '#packages/core/indicators/series/rolling.ts'
import { emaSeededWithSma, rsiSeries, smoothFromMean } from '#packages/core/indicators/series/smoothing.ts'

export const advancedOscillatorCalculators: CalculatorGroup = {
  ULTOSC: calculateUltOsc,
  PPO: calculatePpo,
  FISHER: calculateFisher,
  CONNORSRSI: calculateConnorsRsi,
  TSI: calculateTsi,
  RVI: calculateRvi,
  QQE: calculateQqe,
  QQE_MOD: calculateQqeMod,
  NORMDIST: calculateNormDist,
  SMIERGODIC: calculateSmiErgodic,
  BOP: calculateBop,
  CHOPPINESS: calculateChoppiness,
  SMI: calculateSmi,
  PMO: calculatePmo,
  WOODIES_CCI: calculateWoodiesCci,
  RCI: calculateRci,
}

/** Ultimate oscillator: buying pressure against true range over three periods. It starts at the longest of them. */
function calculateUltOsc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { low, close } = bars
  const pressure = buildColumn(bars.length, (i) => close[i]! - Math.min(low[i]!, close[i - 1]!), 1)
  const range = trueRangeFromSecondBar(bars)
  const share = (period: number) => ratio(rollingSum(pressure, period), rollingSum(range, period), 0)
  const short = share(periodParam(params.period1, 7))
  const medium = share(periodParam(params.period2, 14))
  const long = share(periodParam(params.period3, 28))
  return toResult('ULTOSC', {
    ult: buildColumn(bars.length, (i) => ((4 * short[i]! + 2 * medium[i]! + long[i]!) / 7) * 100),
  })
}

/** Percentage price oscillator: MACD in percent of the slow average. Its histogram is never scaled. */
function calculatePpo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const slow = emaSeededWithSma(bars.close, periodParam(params.slow, 26))
  const ppo = percentRatio(subtract(emaSeededWithSma(bars.close, periodParam(params.fast, 12)), slow), slow)
  const signal = emaSeededWithSma(ppo, periodParam(params.signal, 9))
  return toResult('PPO', bars.length === 0 ? { ppo, signal } : { ppo, signal, histogram: subtract(ppo, signal) })
}

/** Fisher transform of the median price's place in its range; the trigger is the same line one bar later. */
function calculateFisher(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('FISHER', {})
  const period = periodParam(params.period, 10)
  const stochastic = seriesStochastic(medianPrice(bars), period, { value: 50 })
  const fisher = emptyColumn(bars.length)
  let position = 0
  let transform = 0
  for (let i = period - 1; i < bars.length; i++) {
    position = 0.66 * (stochastic[i]! / 100 - 0.5) + 0.67 * position
    // The transform is infinite at ±1.
    if (Math.abs(position) > 0.99) position = Math.sign(position) * 0.999
    transform = 0.5 * Math.log((1 + position) / (1 - position)) + 0.5 * transform
    fisher[i] = transform
  }
  return toResult('FISHER', { fisher, trigger: delay(fisher) })
}

/** The mean of a short RSI, the RSI of the up and down streak, and the rank of the last change among earlier ones. */
function calculateConnorsRsi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const priceRsi = rsiSeries(bars.close, periodParam(params.rsiLen, 3))
  const streakRsi = rsiSeries(streaks(bars.close), periodParam(params.streakLen, 2))
  const rank = percentRank(rateOfChange(bars.close, 1), periodParam(params.pctRankLen, 100))
  return toResult('CONNORSRSI', {
    crsi: scale(add(add(priceRsi, streakRsi), rank), 1 / 3),
  })
}

/** Consecutive rises count upward from 1, falls downward from −1. */
function streaks(close: Column): Column {
  const counts = new Float64Array(close.length)
  for (let i = 1; i < close.length; i++) {
    if (close[i]! > close[i - 1]!) counts[i] = Math.max(counts[i - 1]!, 0) + 1
    else if (close[i]! < close[i - 1]!) counts[i] = Math.min(counts[i - 1]!, 0) - 1
  }
  return counts
}

/** The share of the `period` earlier values that do not exceed the current one. */
function percentRank(values: Column, period: number): Column {
  const sums = rollingSum(values, period + 1)
  return buildColumn(values.length, (i) => {
    if (Number.isNaN(sums[i])) return NaN
    const current = values[i]!
    let count = 0
    for (let j = i - period; j < i; j++) count += Number(values[j]! <= current)
    return (count / period) * 100
  })
}

/** True strength index: twice smoothed momentum in percent of its absolute size; 0 where nothing has moved. */
function calculateTsi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('TSI', {})
  const tsi = trueStrength(bars.close, [periodParam(params.long, 25), periodParam(params.short, 13)], 0)
  return toResult('TSI', { tsi, signal: emaSeededWithSma(tsi, periodParam(params.signal, 7)) })
}

function trueStrength(close: Column, periods: readonly number[], whenStill: number): Column {
  const smooth = (values: Column) => periods.reduce(emaSeededWithSma, values)
  const moves = change(close)
  return percentRatio(smooth(moves), smooth(absolute(moves)), whenStill)
}

/** Relative vigour index: the bars' bodies against their ranges. */
function calculateRvi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('RVI', {})
  const period = periodParam(params.period, 10)
  const bodies = rollingSum(symmetricMean(subtract(bars.close, bars.open)), period)
  const ranges = rollingSum(symmetricMean(barRange(bars)), period)
  const rvi = ratio(bodies, ranges, 0)
  return toResult('RVI', { rvi, signal: symmetricMean(rvi) })
}

function symmetricMean(values: Column): Column {
  return buildColumn(
    values.length,
    (i) => (values[i]! + 2 * values[i - 1]! + 2 * values[i - 2]! + values[i - 3]!) / 6,
    3,
  )
}

/** Quantitative qualitative estimation: a smoothed RSI with a trailing stop. Its range is smoothed twice. */
function calculateQqe(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('QQE', {})
  const rsiLength = periodParam(params.rsiLen, 14)
  const wilderPeriod = 2 * rsiLength - 1
  const qqeLine = emaSeededWithSma(rsiSeries(bars.close, rsiLength), periodParam(params.smoothing, 5))
  const range = emaSeededWithSma(emaSeededWithSma(absolute(change(qqeLine)), wilderPeriod), wilderPeriod)
  const distance = scale(range, paramOrDefault(params.qqeFactor, 4.236))
  return toResult('QQE', { qqeLine, qqeUpper: qqeTrendLine(qqeLine, distance, { band: NaN, isRising: true }) })
}

const RSI_MIDDLE = 50

/** Two QQE lines centred on 0. A signal needs the secondary past its threshold and the primary outside its bands. */
function calculateQqeMod(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const primary = qqeModLine(
    bars,
    periodParam(params.rsiLenP, 6),
    periodParam(params.rsiSmoothP, 5),
    paramOrDefault(params.qqeFactorP, 3),
  )
  const secondary = qqeModLine(
    bars,
    periodParam(params.rsiLenS, 6),
    periodParam(params.rsiSmoothS, 5),
    paramOrDefault(params.qqeFactorS, 1.61),
  )
  const threshold = paramOrDefault(params.threshS, 3)

  const centred = (values: Column) => addConstant(values, -RSI_MIDDLE)
  const primaryRsi = centred(primary.smoothedRsi)
  const primaryTrend = centred(primary.qqeTrendLine)
  const secondaryRsi = centred(secondary.smoothedRsi)
  const { mean, deviation } = rollingMoments(primaryTrend, periodParam(params.bbLen, 50))
  const { upper, lower } = bandsAround(mean, deviation, paramOrDefault(params.bbMult, 0.35))

  const secondaryWhere = (holds: (index: number) => boolean) =>
    buildColumn(bars.length, (i) => (holds(i) ? secondaryRsi[i]! : NaN))
  return toResult('QQE_MOD', {
    secondaryTrend: centred(secondary.qqeTrendLine),
    upSignal: secondaryWhere((i) => secondaryRsi[i]! > threshold && primaryRsi[i]! > upper[i]!),
    downSignal: secondaryWhere((i) => secondaryRsi[i]! < -threshold && primaryRsi[i]! < lower[i]!),
    secondaryHist: secondaryWhere((i) => Math.abs(secondaryRsi[i]!) > threshold),
    primaryRsi,
    primaryTrend,
    bbUpper: upper,
    bbLower: lower,
    bbBasis: mean,
    primaryCrossUp: buildColumn(bars.length, (i) => (primaryRsi[i - 1]! <= 0 && primaryRsi[i]! > 0 ? 1 : NaN), 1),
    primaryCrossDown: buildColumn(bars.length, (i) => (primaryRsi[i - 1]! >= 0 && primaryRsi[i]! < 0 ? 1 : NaN), 1),
  })
}

/** Unlike QQE it smooths the range once, and its line is 0 until the bands begin. */
function qqeModLine(bars: BarColumns, rsiLength: number, smoothing: number, factor: number) {
  const smoothedRsi = emaSeededWithSma(rsiSeries(bars.close, rsiLength), smoothing)
  const distance = scale(emaSeededWithSma(absolute(change(smoothedRsi)), 2 * rsiLength - 1), factor)
  return { smoothedRsi, qqeTrendLine: qqeTrendLine(smoothedRsi, distance, { band: 0, isRising: false }) }
}

/** The close's z-score and the share of a normal distribution below it; both empty on a flat window. */
function calculateNormDist(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('NORMDIST', {})
  const { distance, deviation } = rollingMoments(bars.close, periodParam(params.period, 20))
  const zscore = ratio(distance, deviation)
  return toResult('NORMDIST', {
    zscore,
    probability: buildColumn(bars.length, (i) => normalProbability(zscore[i]!) * 100),
  })
}

/** Uses the approximation of Abramowitz and Stegun, formula 26.2.17. */
function normalProbability(z: number): number {
  const t = 1 / (1 + 0.2316419 * Math.abs(z))
  const polynomial = t * (0.3193815 + t * (-0.3565638 + t * (1.781478 + t * (-1.821256 + t * 1.330274))))
  const tail = 0.3989422804 * Math.exp((-z * z) / 2) * polynomial
  return z >= 0 ? 1 - tail : tail
}

/** The true strength index with shorter periods, but empty where nothing has moved. */
function calculateSmiErgodic(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('SMIERGODIC', {})
  const smi = trueStrength(bars.close, [periodParam(params.period, 20), periodParam(params.smooth, 5)], NaN)
  return toResult('SMIERGODIC', { smi, signal: emaSeededWithSma(smi, periodParam(params.signal, 5)) })
}

/** Balance of power: the average share of a bar's range that its body takes, with the body's sign. */
function calculateBop(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const balance = ratio(subtract(bars.close, bars.open), barRange(bars), 0)
  return toResult('BOP', { bop: smaFullWindow(balance, periodParam(params.smooth, 14)) })
}

/**
 * Choppiness index: the summed true ranges against the window's range. It is near 100 in a sideways market and near 0
 * in a trend.
 */
function calculateChoppiness(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14, 2)
  const detour = ratio(rollingSum(trueRangeFromSecondBar(bars), period), channelWidth(priceChannel(bars, period)))
  return toResult('CHOPPINESS', {
    chop: buildColumn(bars.length, (i) => (100 * Math.log10(detour[i]!)) / Math.log10(period)),
  })
}

/** Stochastic momentum index: the close against the middle of its range, smoothed twice, from −100 to 100. */
function calculateSmi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const kSmooth = periodParam(params.kSmooth, 3)
  const dSmooth = periodParam(params.dSmooth, 3)
  const smooth = (values: Column) => emaSeededWithSma(emaSeededWithSma(values, kSmooth), dSmooth)
  const channel = priceChannel(bars, periodParam(params.period, 10))
  const distance = subtract(bars.close, midpoint(channel.upper, channel.lower))
  const smi = scale(ratio(smooth(distance), smooth(channelWidth(channel))), 200)
  return toResult('SMI', { smi, signal: emaSeededWithSma(smi, dSmooth) })
}

/** Price momentum oscillator: ten times the one-bar rate of change, smoothed twice by 2 / p in place of 2 / (p + 1). */
function calculatePmo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const smooth = (values: Column, period: number) => smoothFromMean(values, period, 2 / period)
  const once = smooth(rateOfChange(bars.close, 1, 0), periodParam(params.period1, 35))
  const pmo = smooth(scale(once, 10), periodParam(params.period2, 20))
  return toResult('PMO', { pmo, signal: emaSeededWithSma(pmo, periodParam(params.signal, 10)) })
}

/** A slow and a fast commodity channel index. */
function calculateWoodiesCci(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const price = typicalPrice(bars)
  return toResult('WOODIES_CCI', {
    cci: cciSeries(price, periodParam(params.period, 14)),
    turboCCI: cciSeries(price, periodParam(params.turbo, 6)),
  })
}

/**
 * Rank correlation of price with time, from −100 to 100. Of equal closes the newer ranks higher, so a flat window gives
 * 100.
 */
function calculateRci(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close } = bars
  const period = periodParam(params.period, 9, 3)
  const rci = emptyColumn(bars.length)
  // For each bar of the window, how many of the others rank above it. Updating these counts avoids a sort for each bar.
  const higherCount = new Int32Array(bars.length)
  for (let i = 0; i < bars.length && period <= bars.length; i++) {
    const leaving = i >= period ? close[i - period]! : -Infinity
    let squares = 0
    for (let j = Math.max(0, i - period + 1); j < i; j++) {
      if (close[j]! > close[i]!) higherCount[i]!++
      else higherCount[j]!++
      if (close[j]! < leaving) higherCount[j]!--
      squares += (i - j - higherCount[j]!) ** 2
    }
    squares += higherCount[i]! ** 2
    if (i >= period - 1) rci[i] = (1 - (6 * squares) / (period * (period * period - 1))) * 100
  }
  return toResult('RCI', { rci })
}

/**
 * A band trails `rsi` on either side at `distance`; the line is the lower one in an up trend, else the upper one.
 * `start.band` is the value of both until there is a distance.
 */
export function qqeTrendLine(rsi: Column, distance: Column, start: { band: number; isRising: boolean }): Column {
  const long = new Float64Array(rsi.length).fill(start.band)
  const short = long.slice()
  let { isRising } = start
  return buildColumn(rsi.length, (i) => {
    const now = rsi[i]!
    if (Number.isNaN(now)) return NaN
    if (!Number.isNaN(distance[i])) {
      const before = rsi[i - 1]!
      const newLong = now - distance[i]!
      const newShort = now + distance[i]!
      long[i] = Math.min(before, now) > long[i - 1]! ? Math.max(long[i - 1]!, newLong) : newLong
      short[i] = Math.max(before, now) < short[i - 1]! ? Math.min(short[i - 1]!, newShort) : newShort
      if (crosses(rsi, short, i)) isRising = true
      else if (crosses(rsi, long, i)) isRising = false
    }
    return isRising ? long[i]! : short[i]!
  })
}

/** Whether the RSI crosses the previous bar's band, in either direction. Touching the band does not count. */
function crosses(rsi: Column, band: Column, index: number): boolean {
  return (rsi[index - 1]! - band[index - 2]!) * (rsi[index]! - band[index - 1]!) < 0
}
