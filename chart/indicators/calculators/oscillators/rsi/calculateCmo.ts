/*
 * Divides the close's change over the whole period by the sum of its absolute single-bar changes.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { absolute, change, percentRatio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Chande momentum: the net move of `period` changes in percent of the whole way travelled. */
export function calculateCmo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const travelled = rollingSum(absolute(change(bars.close)), period)
  // Both sides span the same bars, so the result stays within ±100. Closes of 10, 12, 11 with a
  // period of 2 give 1 / 3, about 33.3.
  return toResult('CMO', { cmo: percentRatio(change(bars.close, period), travelled) })
}
