import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import type { CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { fastK } from './calculateKdj.ts'

/** KDJ with its K line smoothed a second time, and without J. */
export function calculateSlowKd(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const fast = fastK(bars, params)
  const k = fast.smoothAsK(fast.k)
  return toResult('SLOWKD', { k, d: fast.smoothAsD(k) })
}
