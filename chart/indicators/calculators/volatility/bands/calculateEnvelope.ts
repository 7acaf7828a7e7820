/*
 * Places an upper and a lower line in proportion to a rolling mean of the closes, so their gap
 * follows the price level, not volatility.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { bandsAround } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Two lines a fixed percentage from a simple average, which is not drawn itself. */
export function calculateEnvelope(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const mean = smaFullWindow(bars.close, periodParam(params.period, 20))
  // The mean is passed as its own spread: at 200 the default 2.5 becomes 0.025 and the lines lie
  // at 205 and 195.
  return toResult('ENVELOPE', bandsAround(mean, mean, paramOrDefault(params.percent, 2.5) / 100))
}
