/*
 * Builds its lines from range midpoints and closes, and moves three of them in time by one shared
 * displacement. The two cloud series go right into longer columns, while the close goes left
 * inside a column of normal length.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { midpoint } from '#chart/indicators/math/columns.ts'
import { priceChannel } from '#chart/indicators/math/extremes.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/**
 * Midpoints of the price range over three periods. Alone among all results, the two cloud series reach past the last
 * bar, and `displacement` has a single entry that says by how much.
 */
export function calculateIchimoku(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const displacement = cappedPeriod(params.displacement, 26, 300)
  const tenkan = rangeMidpoint(bars, cappedPeriod(params.tenkan, 9, 100))
  const kijun = rangeMidpoint(bars, cappedPeriod(params.kijun, 26, 200))
  const chikou = emptyColumn(bars.length)
  // Bar i receives the close of bar i + displacement, so the last bars stay empty. With no more
  // bars than the displacement, nothing is copied.
  chikou.set(bars.close.subarray(displacement))
  return toResult('ICHIMOKU', {
    tenkan,
    kijun,
    senkouA: projectForward(midpoint(tenkan, kijun), displacement),
    senkouB: projectForward(rangeMidpoint(bars, cappedPeriod(params.senkou, 52, 300)), displacement),
    chikou,
    displacement: Float64Array.of(displacement),
  })
}

/**
 * Rounding comes before the limits, so 0.4 becomes 0 and is then raised to 1.
 */
function cappedPeriod(value: unknown, fallback: number, cap: number): number {
  return clamp(Math.round(paramOrDefault(value, fallback)), 1, cap)
}

function rangeMidpoint(bars: BarColumns, period: number): Column {
  const { upper, lower } = priceChannel(bars, period)
  return midpoint(upper, lower)
}

/**
 * With 100 values and 26 bars the result has 126 entries: the first 26 are empty and the value of
 * bar 0 sits at index 26.
 */
function projectForward(values: Column, barCount: number): Column {
  if (values.length === 0) return values
  const projected = emptyColumn(values.length + barCount)
  projected.set(values, barCount)
  return projected
}
