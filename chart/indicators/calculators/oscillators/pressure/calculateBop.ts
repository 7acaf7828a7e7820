import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { ratio, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barRange } from '#chart/indicators/math/prices.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Balance of power: the average share of a bar's range that its body takes, with the body's sign. */
export function calculateBop(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const balance = ratio(subtract(bars.close, bars.open), barRange(bars), 0)
  return toResult('BOP', { bop: smaFullWindow(balance, periodParam(params.smooth, 14)) })
}
