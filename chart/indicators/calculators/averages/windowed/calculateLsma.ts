import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { linregEndSeries } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Least-squares average: the end point of the line fitted to the last closes. */
export function calculateLsma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('LSMA', { lsma: linregEndSeries(bars.close, periodParam(params.period, 20)) })
}
