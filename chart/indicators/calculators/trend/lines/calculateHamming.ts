/*
 * Averages a window of closes with bell-shaped weights that depend on the position in the window
 * alone.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { kernelMeanSeries } from '#chart/indicators/math/rescanning.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Moving average under a Hamming window, which weighs the middle most. */
export function calculateHamming(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20, 2)
  // Period 5 gives the weights 0.08, 0.54, 1, 0.54 and 0.08. At period 1 the divisor would be 0.
  const weightAt = (position: number) => 0.54 - 0.46 * Math.cos((2 * Math.PI * position) / (period - 1))
  return toResult('HAMMING', { hamming: kernelMeanSeries(bars.close, period, weightAt) })
}
