import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { logReturns } from '#chart/indicators/math/prices.ts'
import { presentMoments } from '#chart/indicators/math/rescanning.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { realSpread } from '#packages/core/indicators/spread.ts'

const MIN_RETURN_COUNT = 4
const RANDOM_WALK = 0.5

/** Hurst exponent by the rescaled range of one window: above 0.5 moves persist, below it they revert. */
export function calculateHurst(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const returnCount = periodParam(params.period, 100, 2) - 1
  const returns = logReturns(bars)
  const { count, mean, deviation } = presentMoments(returns, returnCount)
  const exponentAt = (i: number) => {
    if (count[i]! < MIN_RETURN_COUNT) return NaN
    // A log return carries the rounding of a price ratio, which is near 1.
    if (realSpread(deviation[i]!, 1) === 0) return RANDOM_WALK
    const range = detrendedRange(returns, i - returnCount + 1, i, mean[i]!)
    return range > 0 ? Math.log(range / deviation[i]!) / Math.log(count[i]!) : RANDOM_WALK
  }
  return toResult('HURST', { hurst: buildColumn(bars.length, exponentAt, returnCount) })
}

/** How far the running sum of the returns, less their mean, strays. */
function detrendedRange(returns: Column, first: number, last: number, mean: number): number {
  let sum = 0
  let highest = -Infinity
  let lowest = Infinity
  for (let i = first; i <= last; i++) {
    if (Number.isNaN(returns[i])) continue
    sum += returns[i]! - mean
    if (sum > highest) highest = sum
    if (sum < lowest) lowest = sum
  }
  return highest - lowest
}
