import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { rateOfChange } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Rate of change of the close in percent; 0 against a close of 0. */
export function calculateRoc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('ROC', { roc: rateOfChange(bars.close, periodParam(params.period, 12), 0) })
}
