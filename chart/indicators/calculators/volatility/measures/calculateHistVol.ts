/*
 * Turns the spread of log returns in a rolling window into a yearly percentage.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { logReturns } from '#chart/indicators/math/prices.ts'
import { presentMoments } from '#chart/indicators/math/rescanning.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

const TRADING_DAYS_PER_YEAR = 252

/** Historical volatility: the sample deviation of `period` log returns, annualised as if every bar were a day. */
export function calculateHistVol(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  const { count, deviation } = presentMoments(logReturns(bars), period)
  // Count over count minus 1 makes the population deviation a sample one, and fewer than two
  // returns would divide by zero. Twenty returns with a deviation of 0.01 give about 16.29.
  const volatilityAt = (i: number) =>
    count[i]! < 2 ? NaN : deviation[i]! * Math.sqrt((count[i]! / (count[i]! - 1)) * TRADING_DAYS_PER_YEAR) * 100
  // The first return belongs to index 1, so index `period` is the first with a full window.
  return toResult('HISTVOL', { hv: buildColumn(bars.length, volatilityAt, period) })
}
