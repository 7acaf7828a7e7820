/*
 * Divides the money traded in each window by the shares traded in it, so busy bars pull the
 * average towards their close.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { multiply, ratio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Moving average of the close weighted by volume; empty wherever the window holds none. */
export function calculateVwma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  // Closes of 10 and 20 with volumes of 100 and 300 give 7000 / 400 = 17.5, where a plain mean
  // gives 15.
  const turnover = rollingSum(multiply(bars.close, bars.volume), period)
  return toResult('VWMA', { vwma: ratio(turnover, rollingSum(bars.volume, period)) })
}
