import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { percentRatio, positivePart } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingMoments } from '#chart/indicators/math/rolling.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The close in percent above its own average; no benchmark enters. Empty where that average is not positive. */
export function calculateRs(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { mean, distance } = rollingMoments(bars.close, periodParam(params.period, 52))
  const rs = percentRatio(distance, positivePart(mean))
  return toResult('RS', { rs, signal: emaSeededWithSma(rs, periodParam(params.signalPeriod, 10)) })
}
