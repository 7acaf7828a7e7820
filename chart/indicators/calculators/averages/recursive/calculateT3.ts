import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { addScaled, subtract } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Tillson's T3: a blend of the last four of six chained exponential averages. Short series get early values. */
export function calculateT3(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 5)
  const factor = paramOrDefault(params.vFactor, 0.7)
  const smooth = (values: Column) => emaSeededWithSma(values, period)
  const third = smooth(smooth(smooth(bars.close)))
  const fourth = smooth(third)
  const fifth = smooth(fourth)
  const sixth = smooth(fifth)
  // The four weights add up to 1, so the third average's own weight is implied.
  let t3 = addScaled(third, subtract(fourth, third), -3 * factor * (1 + factor) ** 2)
  t3 = addScaled(t3, subtract(fifth, third), 3 * factor ** 2 * (1 + factor))
  t3 = addScaled(t3, subtract(sixth, third), -(factor ** 3))
  return toResult('T3', { t3 })
}
