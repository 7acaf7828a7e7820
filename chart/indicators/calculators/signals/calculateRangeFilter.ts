/*
 * Turns the closes into a stepped line with a band on either side. The absolute bar-to-bar changes
 * are smoothed twice and multiplied into a range, and one pass over the bars then drags a held
 * level along just far enough to stay within that range of the close.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { absolute, bandsAround, buildColumn, change, scale } from '#chart/indicators/math/columns.ts'
import { intParamFromKeys, paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { finiteCloses } from '#chart/indicators/math/prices.ts'
import { emaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** A level that stays put until the close has moved further than its smoothed range. */
export function calculateRangeFilter(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = intParamFromKeys(params, ['period', 'length'], 100)
  const close = finiteCloses(bars)
  const averageMove = emaSeededWithSmaStrict(emaSeededWithSmaStrict(absolute(change(close)), period), 2 * period - 1)
  const range = scale(averageMove, Math.max(0, paramOrDefault(params.multiplier, 3)))
  let level = NaN
  const filt = buildColumn(bars.length, (i) => {
    if (Number.isNaN(range[i])) return NaN
    // With level 100 and range 3, a close of 102 allows 99 to 105 and the level stays, while a
    // close of 105 allows 102 to 108 and lifts it to 102.
    level = Number.isNaN(level) ? close[i]! : clamp(level, close[i]! - range[i]!, close[i]! + range[i]!)
    return level
  })
  const { upper, lower } = bandsAround(filt, range, 1)
  return toResult('RANGEFILTER', { filt, hband: upper, lband: lower })
}
