/*
 * Computes a momentum line and two opposite flags from the same bars. Bollinger bands and a
 * true-range channel are built side by side and compared bar by bar for the flags, while the
 * momentum fits a line to the distance of the close from a blended centre. The mean of the closes
 * serves both halves.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import {
  addConstant,
  bandsAround,
  buildColumn,
  finiteColumn,
  midpoint,
  scale,
  subtract,
} from '#chart/indicators/math/columns.ts'
import { priceChannel } from '#chart/indicators/math/extremes.ts'
import { intParamFromKeys, numberParamFromKeys, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { finiteCloses, trueRangeSeries } from '#chart/indicators/math/prices.ts'
import { linregEndSeries, rollingMoments, smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { bandMultiplierParam } from './bandMultiplierParam.ts'

/** Squeeze momentum. The squeeze is on while the Bollinger bands lie strictly inside a channel of true range. */
export function calculateSqueeze(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const bandPeriod = intParamFromKeys(params, ['bbLen', 'period', 'length'], 20)
  const channelPeriod = intParamFromKeys(params, ['kcLen', 'period', 'length'], 20)
  const channelMultiplier = numberParamFromKeys(params, ['kcMult', 'channelMultiplier', 'kcMultiplier'], 1.5, 0)
  const close = finiteCloses(bars)

  const { mean, deviation } = rollingMoments(close, bandPeriod)
  const band = bandsAround(mean, deviation, bandMultiplierParam(params))
  const range = smaFullWindow(trueRangeSeries(bars), channelPeriod)
  const channel = bandsAround(smaFullWindow(close, channelPeriod), range, channelMultiplier)
  const sqzOn = buildColumn(bars.length, (i) => {
    // The smaller of the two gaps decides, so both sides must fit: gaps of 2 and -1 give -1 and
    // the flag 0. Math.min passes NaN on, so a bar that lacks a band stays empty.
    const room = Math.min(band.lower[i]! - channel.lower[i]!, channel.upper[i]! - band.upper[i]!)
    return Number.isNaN(room) ? NaN : Number(room > 0)
  })

  const { upper, lower } = priceChannel({ high: finiteColumn(bars.high), low: finiteColumn(bars.low) }, bandPeriod)
  // The centre averages the channel's middle with the mean: a high of 110, a low of 90 and a mean
  // of 104 give 102, so a close of 105 enters the fit as 3.
  const momentum = linregEndSeries(subtract(close, midpoint(midpoint(upper, lower), mean)), bandPeriod)
  return toResult('SQUEEZE', { momentum, sqzOn, sqzOff: addConstant(scale(sqzOn, -1), 1) })
}
