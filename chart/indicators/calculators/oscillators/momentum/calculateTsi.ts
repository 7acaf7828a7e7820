/*
 * Compares smoothed moves of the close with the smoothed sizes of the same moves, and averages the
 * quotient into a signal.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { absolute, change, percentRatio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** True strength index: twice smoothed momentum in percent of its absolute size; 0 where nothing has moved. */
export function calculateTsi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('TSI', {})
  const tsi = trueStrength(bars.close, [periodParam(params.long, 25), periodParam(params.short, 13)], 0)
  return toResult('TSI', { tsi, signal: emaSeededWithSma(tsi, periodParam(params.signal, 7)) })
}

export function trueStrength(close: Column, periods: readonly number[], whenStill: number): Column {
  // Each pass feeds the next. Since reduce also passes an index and the array, a third parameter
  // added to emaSeededWithSma would receive the index.
  const smooth = (values: Column) => periods.reduce(emaSeededWithSma, values)
  const moves = change(close)
  // Both sides need identical smoothing, which keeps the quotient between −100 and 100; a close
  // that only rises gives 100.
  return percentRatio(smooth(moves), smooth(absolute(moves)), whenStill)
}
