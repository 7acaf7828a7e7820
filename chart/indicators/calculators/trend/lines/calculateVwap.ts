/*
 * Walks the bars session by session with two running sums that restart at 0, so each value covers
 * its session up to and including that bar.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { typicalPrice } from '#chart/indicators/math/prices.ts'
import { barSpacingMs, splitSessions } from '#chart/indicators/math/sessions.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The typical price weighted by volume since the session began; empty until something has traded. */
export function calculateVwap(bars: BarColumns): IndicatorResult {
  const { time, volume } = bars
  const price = typicalPrice(bars)
  const vwap = emptyColumn(bars.length)
  for (const { start, end } of splitSessions(time, barSpacingMs(time))) {
    let turnover = 0
    let traded = 0
    for (let i = start; i < end; i++) {
      turnover += price[i]! * volume[i]!
      traded += volume[i]!
      // Before any volume arrives the division would be 0 / 0, so the bar stays empty. Prices 10
      // and 12 with volumes 100 and 300 give 4600 / 400 = 11.5.
      if (traded > 0) vwap[i] = turnover / traded
    }
  }
  return toResult('VWAP', { vwap })
}
