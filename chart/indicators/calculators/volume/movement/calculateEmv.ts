/*
 * Weights each bar's relative move of the median price by how light its volume and how wide its
 * range are, then smooths the product twice: once for the line, once for its signal.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { change, multiply, percentRatio, ratio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barRange, medianPrice } from '#chart/indicators/math/prices.ts'
import { smaFiniteWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/**
 * Ease of movement as A-share charts draw it, relative to average volume and range. A bar without volume leaves a hole.
 */
export function calculateEmv(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const price = medianPrice(bars)
  const range = barRange(bars)
  // With an average volume of 200, a bar of 100 gives 2, so its move counts double.
  const lightness = ratio(smaFiniteWindow(bars.volume, period), bars.volume)
  const wideness = ratio(range, smaFiniteWindow(range, period))
  // `period` sets both averages above and this smoothing, so changing it shifts all three.
  const emv = smaFiniteWindow(multiply(multiply(percentRatio(change(price), price), lightness), wideness), period)
  return toResult('EMV', { emv, maemv: smaFiniteWindow(emv, periodParam(params.signalPeriod, 9)) })
}
