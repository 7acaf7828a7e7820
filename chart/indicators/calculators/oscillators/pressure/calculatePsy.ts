/*
 * Marks each bar whose close rose and returns the percentage of marked bars in the window.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { change, positivePart, signs } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { percentOfBars } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Psychological line: the share of rises among the last `period` changes of the close. */
export function calculatePsy(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 12)
  // Signs reduce a move to 1, 0 or −1, and the positive part turns −1 into 0. An unchanged close
  // therefore counts as no rise: 9 rises in 12 changes give 75.
  const rises = positivePart(signs(change(bars.close)))
  return toResult('PSY', { psy: percentOfBars(rises, period) })
}
