/*
 * Chains three exponential averages, each smoothing the output of the one before, and combines
 * them to cancel most of the lag.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { addScaled, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Triple exponential average. It waits for three full periods of bars, two more than its first value needs. */
export function calculateTema(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  // With period 20, 59 bars give a wholly empty column and 60 give values.
  if (bars.length < 3 * period) return toResult('TEMA', { tema: emptyColumn(bars.length) })
  const once = emaSeededWithSmaStrict(bars.close, period)
  const twice = emaSeededWithSmaStrict(once, period)
  const thrice = emaSeededWithSmaStrict(twice, period)
  // This is 3 * once - 3 * twice + thrice. With 12, 11 and 10.5 it gives 10.5 + 3 * 1 = 13.5.
  return toResult('TEMA', { tema: addScaled(thrice, subtract(once, twice), 3) })
}
