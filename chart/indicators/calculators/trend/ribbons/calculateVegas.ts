import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { emaLines } from '#chart/indicators/calculators/averages/recursive/calculateEma.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

const PERIODS = [12, 144, 169, 576, 676]

/** Vegas tunnel: a filter line and two tunnels of exponential averages. */
export function calculateVegas(bars: BarColumns): IndicatorResult {
  return toResult('VEGAS', emaLines(bars.close, PERIODS))
}
