/*
 * Draws a set of simple averages of the close, one line for each period asked for.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodListParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** One simple moving average of the close for each period. */
export function calculateMa(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const periods = periodListParam(params.periods, [5, 10, 20, 60])
  // The period is part of the series name, so [5, 10] gives ma5 and ma10. A repeated period would
  // collapse into one entry.
  return toResult('MA', Object.fromEntries(periods.map((period) => [`ma${period}`, smaFullWindow(bars.close, period)])))
}
