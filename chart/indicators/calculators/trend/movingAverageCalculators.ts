import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodListParam, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  absolute,
  add,
  addScaled,
  buildColumn,
  change,
  multiply,
  ratio,
  scale,
  subtract,
} from '#packages/core/indicators/series/columns.ts'
import { kernelMeanSeries } from '#packages/core/indicators/series/rescanning.ts'
import {
  linregEndSeries,
  rollingSum,
  smaFullWindow,
  weightedMeanSeries,
} from '#packages/core/indicators/series/rolling.ts'
import { emaSeededWithSma, emaSeededWithSmaStrict } from '#packages/core/indicators/series/smoothing.ts'
import { blendStep, emaAlpha } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { clamp } from '#packages/core/math/clamp.ts'

export const movingAverageCalculators: CalculatorGroup = {
  MA: calculateMa,
  EMA: calculateEma,
  SMA: calculateSma,
  WMA: calculateWma,
  HMA: calculateHma,
  VWMA: calculateVwma,
  ALMA: calculateAlma,
  KAMA: calculateKama,
  T3: calculateT3,
  BBI: calculateBbi,
  DEMA: calculateDema,
  TEMA: calculateTema,
  LSMA: calculateLsma,
  MCGINLEY: calculateMcGinley,
}

/** One simple moving average of the close for each period. */
function calculateMa(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const periods = periodListParam(params.periods, [5, 10, 20, 60])
  return toResult('MA', Object.fromEntries(periods.map((period) => [`ma${period}`, smaFullWindow(bars.close, period)])))
}

/** Exponential averages of the close, without early values. One period outside a list gives the series "ema". */
function calculateEma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('EMA', {})
  if (typeof params.periods === 'number') {
    return toResult('EMA', { ema: emaSeededWithSmaStrict(bars.close, periodParam(params.periods, 20)) })
  }
  return toResult('EMA', emaLines(bars.close, periodListParam(params.periods, [5, 10, 20, 60])))
}

/**
 * All ribbons of exponential averages are computed here, so that their lines match those of the EMA indicator exactly.
 */
export function emaLines(close: Column, periods: readonly number[]): Record<string, Column> {
  return Object.fromEntries(periods.map((period) => [`ema${period}`, emaSeededWithSmaStrict(close, period)]))
}

/** Simple moving average of the close. */
function calculateSma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('SMA', { sma: smaFullWindow(bars.close, periodParam(params.period, 20)) })
}

/** Moving average of the close whose weights rise evenly towards the newest bar. */
function calculateWma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('WMA', { wma: weightedMeanSeries(bars.close, periodParam(params.period, 20)) })
}

/** Hull average: a weighted average with its lag taken out, smoothed over the rounded root of the period. */
function calculateHma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  const half = weightedMeanSeries(bars.close, Math.max(1, Math.floor(period / 2)))
  const unlagged = subtract(scale(half, 2), weightedMeanSeries(bars.close, period))
  return toResult('HMA', { hma: weightedMeanSeries(unlagged, Math.round(Math.sqrt(period))) })
}

/** Moving average of the close weighted by volume; empty wherever the window holds none. */
function calculateVwma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  const turnover = rollingSum(multiply(bars.close, bars.volume), period)
  return toResult('VWMA', { vwma: ratio(turnover, rollingSum(bars.volume, period)) })
}

/** Arnaud Legoux average: a bell of weights whose peak `offset` moves from the oldest bar (0) to the newest (1). */
function calculateAlma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 9)
  const peak = Math.floor(clamp(paramOrDefault(params.offset, 0.85), 0, 1) * (period - 1))
  const width = period / Math.max(0.01, paramOrDefault(params.sigma, 6))
  const alma = kernelMeanSeries(bars.close, period, (position) => Math.exp(-0.5 * ((position - peak) / width) ** 2))
  return toResult('ALMA', { alma })
}

/** Kaufman's adaptive average: fast while the price moves straight, slow while it churns. */
function calculateKama(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close } = bars
  const period = periodParam(params.period, 10)
  const fastFactor = emaAlpha(periodParam(params.fast, 2))
  const slowFactor = emaAlpha(periodParam(params.slow, 30))
  const kama = emptyColumn(bars.length)
  if (bars.length <= period) return toResult('KAMA', { kama })

  const efficiency = ratio(absolute(change(close, period)), rollingSum(absolute(change(close)), period), 0)
  kama[period - 1] = close[period - 1]!
  for (let i = period; i < bars.length; i++) {
    kama[i] = blendStep(kama[i - 1]!, close[i]!, blendStep(slowFactor, fastFactor, efficiency[i]!) ** 2)
  }
  return toResult('KAMA', { kama })
}

/** Tillson's T3: a blend of the last four of six chained exponential averages. Short series get early values. */
function calculateT3(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 5)
  const factor = paramOrDefault(params.vFactor, 0.7)
  const smooth = (values: Column) => emaSeededWithSma(values, period)
  const third = smooth(smooth(smooth(bars.close)))
  const fourth = smooth(third)
  const fifth = smooth(fourth)
  const sixth = smooth(fifth)
  // The four weights add up to 1, so the third average's own weight is implied.
  let t3 = addScaled(third, subtract(fourth, third), -3 * factor * (1 + factor) ** 2)
  t3 = addScaled(t3, subtract(fifth, third), 3 * factor ** 2 * (1 + factor))
  t3 = addScaled(t3, subtract(sixth, third), -(factor ** 3))
  return toResult('T3', { t3 })
}

/** Bull and bear index: the mean of four simple moving averages. */
function calculateBbi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const periods = [
    periodParam(params.p1, 3),
    periodParam(params.p2, 6),
    periodParam(params.p3, 12),
    periodParam(params.p4, 24),
  ]
  const sum = periods.map((period) => smaFullWindow(bars.close, period)).reduce(add)
  return toResult('BBI', { bbi: scale(sum, 1 / periods.length) })
}

/** Double exponential average. It waits for two full periods of bars, one more than its first value needs. */
function calculateDema(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  if (bars.length < 2 * period) return toResult('DEMA', { dema: emptyColumn(bars.length) })
  const once = emaSeededWithSmaStrict(bars.close, period)
  const twice = emaSeededWithSmaStrict(once, period)
  return toResult('DEMA', { dema: subtract(scale(once, 2), twice) })
}

/** Triple exponential average. It waits for three full periods of bars, two more than its first value needs. */
function calculateTema(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  if (bars.length < 3 * period) return toResult('TEMA', { tema: emptyColumn(bars.length) })
  const once = emaSeededWithSmaStrict(bars.close, period)
  const twice = emaSeededWithSmaStrict(once, period)
  const thrice = emaSeededWithSmaStrict(twice, period)
  return toResult('TEMA', { tema: addScaled(thrice, subtract(once, twice), 3) })
}

/** Least-squares average: the end point of the line fitted to the last closes. */
function calculateLsma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('LSMA', { lsma: linregEndSeries(bars.close, periodParam(params.period, 20)) })
}

/** McGinley dynamic: an average that follows falls faster than rises. After a value of 0 it restarts at the close. */
function calculateMcGinley(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  let average = 0
  const mcginley = buildColumn(bars.length, (i) => {
    const close = bars.close[i]!
    const growthSquared = (close / average) ** 2
    const divisor = period * growthSquared * growthSquared
    if (average === 0 || !Number.isFinite(average)) average = close
    else if (divisor !== 0) average += (close - average) / divisor
    return average
  })
  return toResult('MCGINLEY', { mcginley })
}
