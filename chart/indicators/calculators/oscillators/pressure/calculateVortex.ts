import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { absolute, delay, ratio, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { trueRangeFromSecondBar } from '#chart/indicators/math/prices.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The reach from each low to the next high, and from each high to the next low, against the true range. */
export function calculateVortex(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('VORTEX', {})
  const period = periodParam(params.period, 14)
  const range = rollingSum(trueRangeFromSecondBar(bars), period)
  const reach = (from: Column, to: Column) => ratio(rollingSum(absolute(subtract(to, delay(from))), period), range, 0)
  return toResult('VORTEX', { viPlus: reach(bars.low, bars.high), viMinus: reach(bars.high, bars.low) })
}
