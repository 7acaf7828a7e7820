/*
 * Computes a single simple average of the close.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Simple moving average of the close. */
export function calculateSma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // The series is called "sma" whatever the period, unlike the lines of MA, which carry theirs in
  // the name.
  return toResult('SMA', { sma: smaFullWindow(bars.close, periodParam(params.period, 20)) })
}
