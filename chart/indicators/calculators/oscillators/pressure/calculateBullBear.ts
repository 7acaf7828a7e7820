import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Elder ray: how far the high and the low lie from an exponential average of the close. */
export function calculateBullBear(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('BULLBEAR', {})
  const average = emaSeededWithSma(bars.close, periodParam(params.period, 13))
  return toResult('BULLBEAR', { bull: subtract(bars.high, average), bear: subtract(bars.low, average) })
}
