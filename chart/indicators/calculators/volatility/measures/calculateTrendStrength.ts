import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { positivePart, signs, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { percentOfBars } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The share of bars that closed above their open. It starts one bar later than its window would allow. */
export function calculateTrendStrength(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const risingBars = positivePart(signs(subtract(bars.close, bars.open))).fill(NaN, 0, 1)
  return toResult('TRENDSTRENGTH', { tsi: percentOfBars(risingBars, periodParam(params.period, 20)) })
}
