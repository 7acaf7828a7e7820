/*
 * Sums buying pressure and true range over three windows, divides one by the other in each, and
 * blends the three shares into one line.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, ratio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { trueRangeFromSecondBar } from '#chart/indicators/math/prices.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Ultimate oscillator: buying pressure against true range over three periods. It starts at the longest of them. */
export function calculateUltOsc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { low, close } = bars
  // The first bar has no close before it, so both columns begin at the second. After a close of 8,
  // a low of 9 and a close of 11 give 11 − 8 = 3.
  const pressure = buildColumn(bars.length, (i) => close[i]! - Math.min(low[i]!, close[i - 1]!), 1)
  const range = trueRangeFromSecondBar(bars)
  const share = (period: number) => ratio(rollingSum(pressure, period), rollingSum(range, period), 0)
  const short = share(periodParam(params.period1, 7))
  const medium = share(periodParam(params.period2, 14))
  const long = share(periodParam(params.period3, 28))
  // The weights add up to 7: shares of 0.8, 0.5 and 0.2 give 4.4 / 7, about 62.9.
  return toResult('ULTOSC', {
    ult: buildColumn(bars.length, (i) => ((4 * short[i]! + 2 * medium[i]! + long[i]!) / 7) * 100),
  })
}
