/*
 * Builds a channel whose width is a fixed share of a rolling mean of the closes, and returns the
 * mean along with both edges.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { bandsAround } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Moving-average channel: a simple average and two lines `offset` percent from it. */
export function calculateMac(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // Without bars the result carries no series at all, rather than three of length zero.
  if (bars.length === 0) return toResult('MAC', {})
  const mid = smaFullWindow(bars.close, periodParam(params.period, 20))
  // At a mean of 50 the default offset of 2 percent gives 51 and 49.
  const { upper, lower } = bandsAround(mid, mid, paramOrDefault(params.offset, 2) / 100)
  return toResult('MAC', { upper, mid, lower })
}
