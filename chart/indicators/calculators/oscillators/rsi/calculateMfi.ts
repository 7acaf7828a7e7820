/*
 * Weights each bar's typical price by its volume, sorts that turnover by the direction of the
 * price, and compares the rolling sums of the two sides.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, multiply } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { amountsOnMove, typicalPrice } from '#chart/indicators/math/prices.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { moneyFlowIndex } from '#packages/core/indicators/windows.ts'

/** Money flow index: the turnover of bars whose typical price rose against that of bars where it fell. */
export function calculateMfi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const price = typicalPrice(bars)
  const flow = multiply(price, bars.volume)
  // The direction comes from the typical price, not the close, so a bar can close higher and still
  // count as outflow. Both sums must share one period, or the index would compare unequal windows.
  const inflow = rollingSum(amountsOnMove(price, 1, flow), period)
  const outflow = rollingSum(amountsOnMove(price, -1, flow), period)
  return toResult('MFI', { mfi: buildColumn(bars.length, (i) => moneyFlowIndex(inflow[i]!, outflow[i]!)) })
}
