import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { directionalLines } from './calculateDmi.ts'

/** The strength of a trend, whatever its direction: the third line of DMI. */
export function calculateAdx(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('ADX', { adx: directionalLines(bars, periodParam(params.period, 14)).adx })
}
