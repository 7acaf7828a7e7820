import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromSecondBar } from '#chart/indicators/math/prices.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Wilder's average true range. It leaves the first bar out, and so starts at bar `period`. */
export function calculateAtr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('ATR', { atr: atrFromSecondBar(bars, periodParam(params.period, 14)) })
}
