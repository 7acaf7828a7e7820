/*
 * Compares two averages of the same volume, so a positive reading means that recent activity runs
 * above its longer norm.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { percentRatio, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** A fast average of the volume, in percent above a slow one. */
export function calculateVolOsc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const fast = emaSeededWithSma(bars.volume, periodParam(params.fast, 5))
  const slow = emaSeededWithSma(bars.volume, periodParam(params.slow, 10))
  // Dividing by the slow average removes the volume's own scale: 120 against 100 gives 20, and so
  // does 1200 against 1000.
  return toResult('VOLOSC', { vo: percentRatio(subtract(fast, slow), slow, 0) })
}
