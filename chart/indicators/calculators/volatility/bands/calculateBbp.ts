import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { addConstant, ratio, scale } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingMoments } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The close's place in the Bollinger bands: 0 on the lower, 1 on the upper, 0.5 where they have no width. */
export function calculateBbp(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { distance, deviation } = rollingMoments(bars.close, periodParam(params.period, 20))
  const fromMiddle = ratio(distance, scale(deviation, 2 * paramOrDefault(params.stdDev, 2)), 0)
  return toResult('BBP', { bbp: addConstant(fromMiddle, 0.5) })
}
