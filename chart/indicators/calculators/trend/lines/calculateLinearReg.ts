/*
 * Fits a line to the recent closes and places a band on either side at a multiple of the fit's
 * error.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { bandsAround } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { regressionWithError } from '#chart/indicators/math/rescanning.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Regression channel. Its width is the deviation of the closes from the fitted line, not from their mean. */
export function calculateLinearReg(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // An empty series gives a result with no columns, so upper, mid and lower are not always there.
  if (bars.length === 0) return toResult('LINEARREG', {})
  const period = periodParam(params.period, 20)
  const { line, error } = regressionWithError(bars.close, period, period)
  // A line at 100 with an error of 1.5 gives 97 and 103 at the default multiplier.
  const { upper, lower } = bandsAround(line, error, paramOrDefault(params.stdDev, 2))
  return toResult('LINEARREG', { upper, mid: line, lower })
}
