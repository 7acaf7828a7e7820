/*
 * Splits the rolling deviation of the closes by the direction of each bar, smooths both parts and
 * returns the share that fell on rises.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { add, buildColumn, percentRatio, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { stdDevFullWindow } from '#chart/indicators/math/rolling.ts'
import { rmaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Relative volatility index: an RSI of the deviation. An unchanged close counts as a fall. */
export function calculateRelVolIdx(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close } = bars
  const period = periodParam(params.period, 10)
  const smoothPeriod = periodParam(params.smoothPeriod, 14)
  // Blanking one bar more than the window needs makes the deviation start at the same index as
  // `onRises`.
  const deviation = stdDevFullWindow(close, period).fill(NaN, 0, period)
  // Starting at `period` also gives each bar a previous close to compare with.
  const onRises = buildColumn(bars.length, (i) => (close[i]! > close[i - 1]! ? deviation[i]! : 0), period)
  const up = rmaSeededWithSmaStrict(onRises, smoothPeriod)
  // The subtraction leaves 0 on rises and the whole deviation elsewhere, so each bar feeds one
  // side.
  const down = rmaSeededWithSmaStrict(subtract(deviation, onRises), smoothPeriod)
  // Averages of 3 and 1 give 75; where both are 0, as with flat closes, the result is 50.
  return toResult('RELVOLIDX', { rvi: percentRatio(up, add(up, down), 50) })
}
