/*
 * Computes the single series ac from the line awesomeLine returns, smoothed over params.smooth, 5
 * by default.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { awesomeLine } from './calculateAo.ts'

/** Accelerator: the awesome oscillator less its own average. */
export function calculateAcc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const ao = awesomeLine(bars, params)
  // The same column is both averaged and subtracted from, so the two operands match bar by bar.
  return toResult('ACC', { ac: subtract(ao, smaFullWindow(ao, periodParam(params.smooth, 5))) })
}
