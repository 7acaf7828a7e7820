/*
 * Smooths the same closes twice, over 9 and 21 bars by default, and returns both columns. The keys
 * follow the parameter names and not the lengths, so a fastPeriod above slowPeriod still fills the
 * series "fast".
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** A fast and a slow exponential average, without early values. */
export function calculateEmaCross(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('EMACROSS', {
    fast: emaSeededWithSmaStrict(bars.close, periodParam(params.fastPeriod, 9)),
    slow: emaSeededWithSmaStrict(bars.close, periodParam(params.slowPeriod, 21)),
  })
}
