/*
 * Averages the same closes over two windows, 9 and 21 bars by default, and returns the columns
 * under fixed keys.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** A fast and a slow simple average; the crossings themselves are not marked. */
export function calculateMaCross(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // Without bars the result is built from no series at all, so "fast" and "slow" are absent here
  // rather than empty.
  if (bars.length === 0) return toResult('MACROSS', {})
  return toResult('MACROSS', {
    fast: smaFullWindow(bars.close, periodParam(params.fastPeriod, 9)),
    slow: smaFullWindow(bars.close, periodParam(params.slowPeriod, 21)),
  })
}
