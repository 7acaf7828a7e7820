/*
 * Turns the median price's stochastic into a smoothed position between −1 and 1, then stretches
 * that by a logarithm.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { delay } from '#chart/indicators/math/columns.ts'
import { seriesStochastic } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { medianPrice } from '#chart/indicators/math/prices.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Fisher transform of the median price's place in its range; the trigger is the same line one bar later. */
export function calculateFisher(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('FISHER', {})
  const period = periodParam(params.period, 10)
  const stochastic = seriesStochastic(medianPrice(bars), period, { value: 50 })
  const fisher = emptyColumn(bars.length)
  // Both values carry over from bar to bar, so the loop must run in order, and a NaN would spread
  // to every later bar.
  let position = 0
  let transform = 0
  for (let i = period - 1; i < bars.length; i++) {
    // A first stochastic of 100 gives 0.33, and a transform of about 0.34. Held at 100, the
    // position approaches 0.33 / (1 − 0.67) = 1, hence the limit below.
    position = 0.66 * (stochastic[i]! / 100 - 0.5) + 0.67 * position
    // The transform is infinite at ±1.
    if (Math.abs(position) > 0.99) position = Math.sign(position) * 0.999
    transform = 0.5 * Math.log((1 + position) / (1 - position)) + 0.5 * transform
    fisher[i] = transform
  }
  return toResult('FISHER', { fisher, trigger: delay(fisher) })
}
