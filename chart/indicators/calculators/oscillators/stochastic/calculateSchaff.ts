import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { seriesStochastic } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaDifference, emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Schaff trend cycle: a smoothed stochastic of a smoothed stochastic of the MACD line. A flat window gives 50. */
export function calculateSchaff(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 10)
  const macd = emaDifference(bars.close, periodParam(params.fast, 23), periodParam(params.slow, 50))
  // The MACD line carries the rounding of the prices, however small it is itself.
  const cycle = emaSeededWithSma(seriesStochastic(macd, period, { value: 50, levels: bars.close }), period)
  return toResult('SCHAFF', { stc: emaSeededWithSma(seriesStochastic(cycle, period, { value: 50 }), period) })
}
