import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { percentRatio, subtract } from '#chart/indicators/math/columns.ts'
import { channelWidth, priceChannel } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Williams %R: the close from −100 at the bottom of its recent range to 0 at the top. */
export function calculateWillR(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const channel = priceChannel(bars, periodParam(params.period, 14))
  return toResult('WILLR', { willr: percentRatio(subtract(bars.close, channel.upper), channelWidth(channel)) })
}
