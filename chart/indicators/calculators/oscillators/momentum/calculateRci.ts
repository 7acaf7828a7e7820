import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/**
 * Rank correlation of price with time, from −100 to 100. Of equal closes the newer ranks higher, so a flat window gives
 * 100.
 */
export function calculateRci(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close } = bars
  const period = periodParam(params.period, 9, 3)
  const rci = emptyColumn(bars.length)
  // For each bar of the window, how many of the others rank above it. Kept up to date, it saves a sort for each bar.
  const higherCount = new Int32Array(bars.length)
  for (let i = 0; i < bars.length && period <= bars.length; i++) {
    const leaving = i >= period ? close[i - period]! : -Infinity
    let squares = 0
    for (let j = Math.max(0, i - period + 1); j < i; j++) {
      if (close[j]! > close[i]!) higherCount[i]!++
      else higherCount[j]!++
      if (close[j]! < leaving) higherCount[j]!--
      squares += (i - j - higherCount[j]!) ** 2
    }
    squares += higherCount[i]! ** 2
    if (i >= period - 1) rci[i] = (1 - (6 * squares) / (period * (period * period - 1))) * 100
  }
  return toResult('RCI', { rci })
}
