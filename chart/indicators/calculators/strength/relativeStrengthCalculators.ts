import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  buildColumn,
  change,
  delay,
  percentRatio,
  positivePart,
  ratio,
} from '#packages/core/indicators/series/columns.ts'
import { logReturns } from '#packages/core/indicators/series/prices.ts'
import { trailingStdDev } from '#packages/core/indicators/series/rescanning.ts'
import { rollingMoments, stdDevFullWindow } from '#packages/core/indicators/series/rolling.ts'
import { emaSeededWithSma } from '#packages/core/indicators/series/smoothing.ts'
import { realSpread } from '#packages/core/indicators/spread.ts'

export const relativeStrengthCalculators: CalculatorGroup = {
  RS: calculateRs,
  CORR: calculateCorr,
  BETA: calculateBeta,
}

/** The close in percent above its own average; no benchmark enters. Empty where that average is not positive. */
function calculateRs(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { mean, distance } = rollingMoments(bars.close, periodParam(params.period, 52))
  const rs = percentRatio(distance, positivePart(mean))
  return toResult('RS', { rs, signal: emaSeededWithSma(rs, periodParam(params.signalPeriod, 10)) })
}

const MIN_PAIR_COUNT = 3

/** The correlation of the instrument's returns with its own returns `lag` bars before. */
function calculateCorr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  const lag = periodParam(params.lag, 1, 0)
  const returns = ratio(change(bars.close), positivePart(delay(bars.close)))
  const earlier = delay(returns, lag)
  return toResult('CORR', {
    corr: buildColumn(bars.length, (i) => correlation(returns, earlier, i - period + 1, i), lag + period),
  })
}

function correlation(xs: Column, ys: Column, first: number, last: number): number {
  // Relative to the newest pair, so that equal returns have no spread at all.
  const baseX = xs[last] || 0
  const baseY = ys[last] || 0
  let count = 0
  let sumX = 0
  let sumY = 0
  let sumXX = 0
  let sumYY = 0
  let sumXY = 0
  for (let i = first; i <= last; i++) {
    const x = xs[i]! - baseX
    const y = ys[i]! - baseY
    if (Number.isNaN(x + y)) continue
    count++
    sumX += x
    sumY += y
    sumXX += x * x
    sumYY += y * y
    sumXY += x * y
  }
  if (count < MIN_PAIR_COUNT) return NaN
  const spread = deviationOf(sumX, sumXX, count) * deviationOf(sumY, sumYY, count)
  return spread > 0 ? (count * sumXY - sumX * sumY) / (count * count * spread) : 0
}

/** Rounding noise is judged against 1, because each return comes from a price ratio near 1. */
function deviationOf(sum: number, squares: number, count: number): number {
  return realSpread(Math.sqrt(count * squares - sum * sum) / count, 1)
}

const MIN_DEVIATION = 1e-12

/** The instrument's short-term volatility against its long-term one; no benchmark enters. */
function calculateBeta(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  const longPeriod = periodParam(params.longPeriod, 60)
  const returns = logReturns(bars).map((logReturn) => logReturn || 0)
  const short = stdDevFullWindow(returns, period)
  const long = stdDevFullWindow(returns, longPeriod)
  const shortAt = (i: number) => (i < period - 1 ? trailingStdDev(returns, i, period) : short[i]!)
  const betaAt = (i: number) => (long[i]! > MIN_DEVIATION ? shortAt(i) / long[i]! : 1)
  return toResult('BETA', { beta: buildColumn(bars.length, betaAt, longPeriod) })
}
