import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { emaLines } from '#chart/indicators/calculators/averages/recursive/calculateEma.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

const SHORT_PERIODS = [3, 5, 8, 10, 12, 15]
const LONG_PERIODS = [30, 35, 40, 45, 50, 60]

/** Guppy's two groups of exponential averages. The renderer takes the first six series as the short group. */
export function calculateGmma(bars: BarColumns): IndicatorResult {
  return toResult('GMMA', emaLines(bars.close, [...SHORT_PERIODS, ...LONG_PERIODS]))
}
