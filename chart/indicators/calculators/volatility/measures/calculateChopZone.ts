import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, change, multiply, ratio, scale } from '#chart/indicators/math/columns.ts'
import { channelWidth, priceChannel } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { typicalPrice } from '#chart/indicators/math/prices.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The height that the price range is taken to have, in bar widths. */
const RANGE_HEIGHT = 25

/** The angle of an exponential average in whole degrees, negative while it falls. */
export function calculateChopZone(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const channel = priceChannel(bars, periodParam(params.period, 30))
  const rise = ratio(change(emaSeededWithSma(bars.close, periodParam(params.emaPeriod, 34))), typicalPrice(bars))
  const slope = multiply(rise, ratio(scale(channel.lower, RANGE_HEIGHT), channelWidth(channel)))
  const chopZone = buildColumn(bars.length, (i) => {
    const degrees = Math.round((Math.atan(Math.abs(slope[i]!)) * 180) / Math.PI)
    return slope[i]! < 0 ? 0 - degrees : degrees
  })
  return toResult('CHOPZONE', { chopZone })
}
