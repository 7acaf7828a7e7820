import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { rawStochastic } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Where the close stands in its recent range. Only here is `kPeriod` the look-back and not a smoothing. */
export function calculateStoch(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('STOCH', {})
  const k = smaFullWindow(rawStochastic(bars, periodParam(params.kPeriod, 14)), periodParam(params.kSmooth, 3))
  return toResult('STOCH', { K: k, D: smaFullWindow(k, periodParam(params.dSmooth, 3)) })
}
