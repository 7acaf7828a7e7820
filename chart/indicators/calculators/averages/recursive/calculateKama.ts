/*
 * Smooths the close with a factor chosen anew for each bar. The net move over the period, divided
 * by the sum of its single-bar moves, places the factor between slow and fast.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { absolute, change, ratio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { blendStep, emaAlpha } from '#packages/core/indicators/steps/smoothingSteps.ts'

/** Kaufman's adaptive average: fast while the price moves straight, slow while it churns. */
export function calculateKama(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close } = bars
  const period = periodParam(params.period, 10)
  const fastFactor = emaAlpha(periodParam(params.fast, 2))
  const slowFactor = emaAlpha(periodParam(params.slow, 30))
  const kama = emptyColumn(bars.length)
  // The first blended value sits at index `period`, so with period 10 it takes 11 bars; 10 bars
  // give an empty column.
  if (bars.length <= period) return toResult('KAMA', { kama })

  const efficiency = ratio(absolute(change(close, period)), rollingSum(absolute(change(close)), period), 0)
  // The loop reads the value before it, so the average needs this seed: without it each later
  // entry would be NaN.
  kama[period - 1] = close[period - 1]!
  for (let i = period; i < bars.length; i++) {
    kama[i] = blendStep(kama[i - 1]!, close[i]!, blendStep(slowFactor, fastFactor, efficiency[i]!) ** 2)
  }
  return toResult('KAMA', { kama })
}
