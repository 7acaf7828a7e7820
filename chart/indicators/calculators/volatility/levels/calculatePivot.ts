/*
 * Projects support and resistance levels for each bar out of the bar before it.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { add, addScaled, delay, subtract } from '#chart/indicators/math/columns.ts'
import { typicalPrice } from '#chart/indicators/math/prices.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Floor pivots from the previous bar, whatever the timeframe. */
export function calculatePivot(bars: BarColumns): IndicatorResult {
  // The delay keeps a bar's own prices out of its levels, and the first bar has none.
  const high = delay(bars.high)
  const low = delay(bars.low)
  const pp = delay(typicalPrice(bars))
  const range = subtract(high, low)
  const aboveLow = subtract(pp, low)
  const belowHigh = subtract(high, pp)
  // A previous high of 110, low of 100 and close of 108 give a pivot of 106, resistances 112, 116
  // and 122, and supports 102, 96 and 92.
  return toResult('PIVOT', {
    pp,
    r1: add(pp, aboveLow),
    r2: add(pp, range),
    r3: addScaled(high, aboveLow, 2),
    s1: subtract(pp, belowHigh),
    s2: subtract(pp, range),
    s3: addScaled(low, belowHigh, -2),
  })
}
