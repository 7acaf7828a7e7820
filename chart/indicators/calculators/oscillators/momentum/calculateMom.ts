/*
 * Returns the plain difference between two closes, in units of price and not in percent.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { change } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Momentum: the change of the close over `period` bars. */
export function calculateMom(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // With a period of 10, a close of 105 against 100 ten bars earlier gives 5.
  return toResult('MOM', { mom: change(bars.close, periodParam(params.period, 10)) })
}
