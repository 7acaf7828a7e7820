import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { add, buildColumn, rateOfChange, scale } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import { rsiSeries } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The mean of a short RSI, the RSI of the up and down streak, and the rank of the last change among earlier ones. */
export function calculateConnorsRsi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const priceRsi = rsiSeries(bars.close, periodParam(params.rsiLen, 3))
  const streakRsi = rsiSeries(streaks(bars.close), periodParam(params.streakLen, 2))
  const rank = percentRank(rateOfChange(bars.close, 1), periodParam(params.pctRankLen, 100))
  return toResult('CONNORSRSI', {
    crsi: scale(add(add(priceRsi, streakRsi), rank), 1 / 3),
  })
}

/** Consecutive rises count upward from 1, falls downward from −1. */
function streaks(close: Column): Column {
  const counts = new Float64Array(close.length)
  for (let i = 1; i < close.length; i++) {
    if (close[i]! > close[i - 1]!) counts[i] = Math.max(counts[i - 1]!, 0) + 1
    else if (close[i]! < close[i - 1]!) counts[i] = Math.min(counts[i - 1]!, 0) - 1
  }
  return counts
}

/** The share of the `period` earlier values that do not exceed the current one. */
function percentRank(values: Column, period: number): Column {
  const sums = rollingSum(values, period + 1)
  return buildColumn(values.length, (i) => {
    if (Number.isNaN(sums[i])) return NaN
    const current = values[i]!
    let count = 0
    for (let j = i - period; j < i; j++) count += Number(values[j]! <= current)
    return (count / period) * 100
  })
}
