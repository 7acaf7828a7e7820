/*
 * Surrounds a smoothed close with bands whose distance follows the true range, so that gaps and
 * wide bars push them apart even where the closes barely differ.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { bandsAround } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromFirstBar } from '#chart/indicators/math/prices.ts'
import { emaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Keltner channel: an exponential average with bands of Wilder's true range, the first bar counted. */
export function calculateKeltner(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // One period drives both the average and the range, so a change to it moves the middle and the
  // bands together.
  const period = periodParam(params.period, 20)
  const middle = emaSeededWithSmaStrict(bars.close, period)
  // A middle of 100 and a range of 4 give 106 and 94 at the default multiplier of 1.5.
  const { upper, lower } = bandsAround(middle, atrFromFirstBar(bars, period), paramOrDefault(params.multiplier, 1.5))
  return toResult('KELTNER', { upper, middle, lower })
}
