/*
 * Scores each bar against the one before it and sums the scores into a running line, which starts
 * at 0.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, cumulativeSum } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Wilder's accumulative swing index. Without a `limit` move each bar takes its own range, but at least 1. */
export function calculateAsi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const limit = paramOrDefault(params.limit, 0)
  return toResult('ASI', {
    asi: cumulativeSum(buildColumn(bars.length, (i) => (i === 0 ? 0 : swingIndex(bars, i, limit)))),
  })
}

function swingIndex({ open, high, low, close }: BarColumns, i: number, limit: number): number {
  const previousClose = close[i - 1]!
  const previousBody = previousClose - open[i - 1]!
  const range = high[i]! - low[i]!
  const toHigh = Math.abs(high[i]! - previousClose)
  const toLow = Math.abs(low[i]! - previousClose)
  const reach = Math.max(toHigh, toLow)
  // A gap beyond the bar's own range widens the span. After a flat bar at 10, a bar with open 12,
  // high 14, low 12 and close 13 has a reach of 4 and a span of 4 + 0.5 * 2 = 5.
  const span = (reach >= range ? reach + 0.5 * Math.min(toHigh, toLow) : range) + 0.25 * Math.abs(previousBody)
  // Reached when nothing moved in either bar's terms; the division below would give NaN.
  if (span === 0) return 0
  const move = close[i]! - previousClose + 0.5 * (close[i]! - open[i]!) + 0.25 * previousBody
  return (((50 * move) / span) * reach) / (limit > 0 ? limit : Math.max(range, 1))
}
