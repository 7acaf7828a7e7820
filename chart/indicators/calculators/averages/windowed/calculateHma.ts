import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { scale, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { weightedMeanSeries } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Hull average: a weighted average with its lag taken out, smoothed over the rounded root of the period. */
export function calculateHma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  const half = weightedMeanSeries(bars.close, Math.max(1, Math.floor(period / 2)))
  const unlagged = subtract(scale(half, 2), weightedMeanSeries(bars.close, period))
  return toResult('HMA', { hma: weightedMeanSeries(unlagged, Math.round(Math.sqrt(period))) })
}
