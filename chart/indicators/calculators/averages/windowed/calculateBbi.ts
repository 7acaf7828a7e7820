/*
 * Averages the close over four separately set periods and takes the plain mean of the four lines.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { add, scale } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Bull and bear index: the mean of four simple moving averages. */
export function calculateBbi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const periods = [
    periodParam(params.p1, 3),
    periodParam(params.p2, 6),
    periodParam(params.p3, 12),
    periodParam(params.p4, 24),
  ]
  // An empty entry is NaN and stays NaN when added to, so a bar has a value only where all four
  // averages have one. The longest period therefore decides where the line starts.
  const sum = periods.map((period) => smaFullWindow(bars.close, period)).reduce(add)
  return toResult('BBI', { bbi: scale(sum, 1 / periods.length) })
}
