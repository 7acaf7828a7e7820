import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodListParam, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Exponential averages of the close, without early values. One period outside a list gives the series "ema". */
export function calculateEma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('EMA', {})
  if (typeof params.periods === 'number') {
    return toResult('EMA', { ema: emaSeededWithSmaStrict(bars.close, periodParam(params.periods, 20)) })
  }
  return toResult('EMA', emaLines(bars.close, periodListParam(params.periods, [5, 10, 20, 60])))
}

/** Every ribbon of averages is made here, so that its lines cover the same lines drawn alone. */
export function emaLines(close: Column, periods: readonly number[]): Record<string, Column> {
  return Object.fromEntries(periods.map((period) => [`ema${period}`, emaSeededWithSmaStrict(close, period)]))
}
