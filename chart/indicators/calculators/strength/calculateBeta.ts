/*
 * Divides a short standard deviation of log returns by a long one, so 2 means twice the usual
 * volatility. Both deviations come from the same returns as whole columns, and the ratio is then
 * taken bar by bar.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { logReturns } from '#chart/indicators/math/prices.ts'
import { trailingStdDev } from '#chart/indicators/math/rescanning.ts'
import { stdDevFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

const MIN_DEVIATION = 1e-12

/** The instrument's short-term volatility against its long-term one; no benchmark enters. */
export function calculateBeta(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  const longPeriod = periodParam(params.longPeriod, 60)
  // A NaN return becomes 0, so a gap counts as an unchanged price and does not spread through the
  // windows.
  const returns = logReturns(bars).map((logReturn) => logReturn || 0)
  const short = stdDevFullWindow(returns, period)
  const long = stdDevFullWindow(returns, longPeriod)
  // This matters when period exceeds longPeriod: the short window is then not yet full on the
  // first bars.
  const shortAt = (i: number) => (i < period - 1 ? trailingStdDev(returns, i, period) : short[i]!)
  // A flat long window would mean dividing by almost 0.
  const betaAt = (i: number) => (long[i]! > MIN_DEVIATION ? shortAt(i) / long[i]! : 1)
  return toResult('BETA', { beta: buildColumn(bars.length, betaAt, longPeriod) })
}
