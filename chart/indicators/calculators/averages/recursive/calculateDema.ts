import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { scale, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Double exponential average. It waits for two full periods of bars, one more than its first value needs. */
export function calculateDema(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  if (bars.length < 2 * period) return toResult('DEMA', { dema: emptyColumn(bars.length) })
  const once = emaSeededWithSmaStrict(bars.close, period)
  const twice = emaSeededWithSmaStrict(once, period)
  return toResult('DEMA', { dema: subtract(scale(once, 2), twice) })
}
