import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { delay } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { pushRatio } from './pushRatio.ts'

/** Sentiment: the push away from the open (AR) and from the previous close (BR). */
export function calculateArBr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 26)
  return toResult('ARBR', { ar: pushRatio(bars, bars.open, period), br: pushRatio(bars, delay(bars.close), period) })
}
