/*
 * Returns the rolling spread of the closes in price units, as a single series.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { stdDevFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Population deviation of the closes. */
export function calculateStdDev(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // Population means dividing by the full count: closes of 1 and 3 give 1, not 1.41.
  return toResult('STDDEV', { stddev: stdDevFullWindow(bars.close, periodParam(params.period, 20)) })
}
