import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingLine } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The slope of the line fitted to the last closes, in price for each bar. */
export function calculateLinRegSlope(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('LINREGSLOPE', { slope: rollingLine(bars.close, periodParam(params.period, 20)).slope })
}
