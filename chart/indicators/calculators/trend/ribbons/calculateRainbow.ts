import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { emaLines } from '#chart/indicators/calculators/averages/recursive/calculateEma.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Far above what the settings offer; it only keeps an absurd count from filling the memory. */
const MAX_LINE_COUNT = 50

/** Exponential averages over one, two, three … times the base period. */
export function calculateRainbow(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const basePeriod = periodParam(params.basePeriod, 10)
  const count = Math.min(MAX_LINE_COUNT, periodParam(params.count, 10))
  const periods = Array.from({ length: count }, (_, index) => (index + 1) * basePeriod)
  return toResult('RAINBOW', emaLines(bars.close, periods))
}
