/*
 * Centres bands of average true range on a simple average of the closes, using one period for
 * both.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { bandsAround } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromSecondBar } from '#chart/indicators/math/prices.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Stoller bands: a simple average with bands of true range. The middle waits for the bands. */
export function calculateStarc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('STARC', {})
  const period = periodParam(params.period, 15)
  // A full window of closes is ready one bar before the range, which needs a previous close.
  // Blanking indexes 0 to `period` - 1, 0 to 14 by default, lets all three lines start together.
  // `fill` works in place and returns the same column.
  const mid = smaFullWindow(bars.close, period).fill(NaN, 0, period)
  const { upper, lower } = bandsAround(mid, atrFromSecondBar(bars, period), paramOrDefault(params.multiplier, 1.33))
  return toResult('STARC', { upper, mid, lower })
}
