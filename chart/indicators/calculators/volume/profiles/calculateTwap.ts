import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { typicalPrice } from '#chart/indicators/math/prices.ts'
import { smaFullWindow, trailingMean } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The plain average of the typical price; over all bars so far when the period is not positive. */
export function calculateTwap(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const price = typicalPrice(bars)
  const isCumulative = paramOrDefault(params.period, 20) <= 0
  return toResult('TWAP', {
    twap: isCumulative ? trailingMean(price, Infinity) : smaFullWindow(price, periodParam(params.period, 20)),
  })
}
