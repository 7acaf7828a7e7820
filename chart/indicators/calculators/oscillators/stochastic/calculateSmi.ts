/*
 * Smooths the close's distance from the channel's middle and the channel's width alike, and
 * divides only then, so one narrow bar can't dominate the ratio.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { midpoint, ratio, scale, subtract } from '#chart/indicators/math/columns.ts'
import { channelWidth, priceChannel } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Stochastic momentum index: the close against the middle of its range, smoothed twice, from −100 to 100. */
export function calculateSmi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const kSmooth = periodParam(params.kSmooth, 3)
  const dSmooth = periodParam(params.dSmooth, 3)
  const smooth = (values: Column) => emaSeededWithSma(emaSeededWithSma(values, kSmooth), dSmooth)
  const channel = priceChannel(bars, periodParam(params.period, 10))
  const distance = subtract(bars.close, midpoint(channel.upper, channel.lower))
  // The distance is at most half the width, so 200 and not 100 fills the scale. In a range of 10
  // to 20 a steady close of 18 gives 3 / 10 × 200 = 60.
  const smi = scale(ratio(smooth(distance), smooth(channelWidth(channel))), 200)
  return toResult('SMI', { smi, signal: emaSeededWithSma(smi, dSmooth) })
}
