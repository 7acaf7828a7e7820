/*
 * Finds where each window's high and low stand, takes the earlier as the start and the signed
 * distance to the later as the swing, and derives all levels from these two columns.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { addScaled } from '#chart/indicators/math/columns.ts'
import { windowExtremeIndex } from '#chart/indicators/math/extremes.ts'
import { FIB_LEVEL_KEYS, FIB_LEVEL_RATIOS } from '#chart/indicators/math/fibonacci.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Fibonacci levels from the earlier to the later extreme of the window. One bar that holds both counts as a fall. */
export function calculateAutoFib(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { high, low } = bars
  const lookback = periodParam(params.lookback, 100, 2)
  const highAt = windowExtremeIndex(high, lookback, 'high')
  const lowAt = windowExtremeIndex(low, lookback, 'low')
  const start = emptyColumn(bars.length)
  const swing = emptyColumn(bars.length)
  for (let i = lookback - 1; i < bars.length; i++) {
    const highest = high[highAt[i]!]!
    const lowest = low[lowAt[i]!]!
    // A flat window has no swing. The negated test also catches NaN, so such bars stay empty.
    if (!(highest > lowest)) continue
    const isRising = lowAt[i]! < highAt[i]!
    start[i] = isRising ? lowest : highest
    // The sign carries the direction: a fall from 20 to 10 has a swing of −10, so the ratio 0.382
    // lies at 16.18.
    swing[i] = isRising ? highest - lowest : lowest - highest
  }
  // Keys and ratios are paired by position, so both lists must keep the same order.
  const levels = FIB_LEVEL_KEYS.map((key, level) => [key, addScaled(start, swing, FIB_LEVEL_RATIOS[level]!)] as const)
  return toResult('AUTOFIB', Object.fromEntries(levels))
}
