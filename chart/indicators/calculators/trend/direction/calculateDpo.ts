import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { delay, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Detrended price: the close less the simple average as it stood half a period and one bar ago. */
export function calculateDpo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  return toResult('DPO', {
    dpo: subtract(bars.close, delay(smaFullWindow(bars.close, period), Math.floor(period / 2) + 1)),
  })
}
