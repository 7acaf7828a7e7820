import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { seriesStochastic } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import { rsiSeries } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Through a halt the RSI is the ratio of two fading averages, which gathers more rounding than a price does. */
const RSI_NOISE_SHARE = 1e-9

/** Where the RSI stands in its own range; one period serves both. */
export function calculateStochRsi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const raw = seriesStochastic(rsiSeries(bars.close, period), period, { value: NaN, noiseShare: RSI_NOISE_SHARE })
  const k = smaFullWindow(raw, periodParam(params.kPeriod, 3))
  return toResult('STOCHRSI', { K: k, D: smaFullWindow(k, periodParam(params.dPeriod, 3)) })
}
