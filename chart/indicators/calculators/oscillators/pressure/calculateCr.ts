/*
 * Sets the reach of the bars above a reference price against their reach below it, then averages
 * that ratio over four windows. The averages are taken from the ratio and not from prices.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { delay } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { typicalPrice } from '#chart/indicators/math/prices.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { pushRatio } from './pushRatio.ts'

/** Energy indicator: the push away from the previous typical price, with four averages that are not shifted. */
export function calculateCr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // The delay makes each bar measure itself against the typical price of the bar before; without
  // it, a bar would be compared with its own.
  const cr = pushRatio(bars, delay(typicalPrice(bars)), periodParam(params.period, 26))
  return toResult('CR', {
    cr,
    ma1: smaFullWindow(cr, periodParam(params.ma1, 10)),
    ma2: smaFullWindow(cr, periodParam(params.ma2, 20)),
    ma3: smaFullWindow(cr, periodParam(params.ma3, 40)),
    ma4: smaFullWindow(cr, periodParam(params.ma4, 62)),
  })
}
