/*
 * Smooths the closes three times over and reports how the result changes from one bar to the next.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { rateOfChange } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The one-bar rate of change of a thrice smoothed close. Short series get early values. */
export function calculateTrix(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 15)
  // Each pass takes the output of the one inside it, all with the same period, so a longer period
  // adds lag three times.
  const smooth = (values: Column) => emaSeededWithSma(values, period)
  return toResult('TRIX', { trix: rateOfChange(smooth(smooth(smooth(bars.close))), 1) })
}
