/*
 * Divides the summed true ranges of a window by the height of its price channel and puts the
 * quotient on a logarithmic scale.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, ratio } from '#chart/indicators/math/columns.ts'
import { channelWidth, priceChannel } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { trueRangeFromSecondBar } from '#chart/indicators/math/prices.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The way travelled against the ground covered: near 100 in a range, near 0 in a trend. */
export function calculateChoppiness(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // The minimum is 2 because the logarithm of 1 is 0 and serves as the divisor below.
  const period = periodParam(params.period, 14, 2)
  // With a period of 100, a quotient of 1 becomes 0, 10 becomes 50 and 100 becomes 100.
  const detour = ratio(rollingSum(trueRangeFromSecondBar(bars), period), channelWidth(priceChannel(bars, period)))
  return toResult('CHOPPINESS', {
    chop: buildColumn(bars.length, (i) => (100 * Math.log10(detour[i]!)) / Math.log10(period)),
  })
}
