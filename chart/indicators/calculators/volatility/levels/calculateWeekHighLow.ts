/*
 * Runs a price channel over a long window and returns its two edges without a middle line.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { priceChannel } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The 52-week high and low. It counts 252 bars, whatever the timeframe. */
export function calculateWeekHighLow(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('WEEKHIGHLOW', {})
  // 252 is only the default: another `period` changes the window, while the series keep the names
  // `high52` and `low52`.
  const { upper, lower } = priceChannel(bars, periodParam(params.period, 252))
  return toResult('WEEKHIGHLOW', { high52: upper, low52: lower })
}
