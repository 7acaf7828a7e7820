/*
 * Subtracts the two lines that aroonLine yields, so the result runs from −100 to 100. With a
 * period of 25, a high 5 bars old and a low 20 bars old give 80 − 20 = 60.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { aroonLine } from './calculateAroon.ts'

/** Aroon up less Aroon down. */
export function calculateAroonOsc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 25)
  return toResult('AROON_OSC', { osc: subtract(aroonLine(bars, period, 'high'), aroonLine(bars, period, 'low')) })
}
