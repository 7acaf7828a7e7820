/*
 * Smooths the close first and then takes the rate of change of the average, so single-bar jumps
 * are damped before they are compared.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { rateOfChange } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Rate of change of an exponential average, without early values. */
export function calculateSroc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // The rate needs an average at both ends of its span, so with a span of 21 it starts 21 bars
  // after the first average.
  const average = emaSeededWithSmaStrict(bars.close, periodParam(params.smoothPeriod, 13))
  return toResult('SROC', { sroc: rateOfChange(average, periodParam(params.rocPeriod, 21)) })
}
