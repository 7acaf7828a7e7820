import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { percentRatio, positivePart } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barRange } from '#chart/indicators/math/prices.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The average bar range, in price and in percent of the low. A low at or below 0 counts as 0 %. */
export function calculateAdr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const range = barRange(bars)
  const rangePercent = percentRatio(range, positivePart(bars.low), 0)
  return toResult('ADR', { adr: smaFullWindow(range, period), adrPct: smaFullWindow(rangePercent, period) })
}
