/*
 * Smooths bodies and ranges over four bars, sums each over the period and divides the sums. The
 * signal applies the same four-bar smoothing to the quotient.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, ratio, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barRange } from '#chart/indicators/math/prices.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Relative vigour index: the bars' bodies against their ranges. */
export function calculateRvi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('RVI', {})
  const period = periodParam(params.period, 10)
  const bodies = rollingSum(symmetricMean(subtract(bars.close, bars.open)), period)
  const ranges = rollingSum(symmetricMean(barRange(bars)), period)
  // Dividing sums lets wide bars weigh more than narrow ones; 0 is the value where the ranges sum
  // to nothing.
  const rvi = ratio(bodies, ranges, 0)
  return toResult('RVI', { rvi, signal: symmetricMean(rvi) })
}

/**
 * Weights of 1, 2, 2 and 1 add up to the divisor 6: values 1, 2, 3, 4 give 2.5. The start index of
 * 3 keeps the look-back inside the column.
 */
function symmetricMean(values: Column): Column {
  return buildColumn(
    values.length,
    (i) => (values[i]! + 2 * values[i - 1]! + 2 * values[i - 2]! + values[i - 3]!) / 6,
    3,
  )
}
