/*
 * Measures how far the typical price lies from its exponential average, divides that by the
 * smoothed size of such distances, and smooths the quotient into the first line. The second line
 * is a short simple average of the first.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { absolute, ratio, scale, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { typicalPrice } from '#chart/indicators/math/prices.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { realSpreads } from '#packages/core/indicators/spread.ts'
import { CCI_SCALE } from '#packages/core/indicators/windows.ts'

/**
 * Fixed here and not read from the parameters.
 */
const SIGNAL_PERIOD = 4

/** A commodity channel index built from exponential averages, then smoothed. */
export function calculateWaveTrend(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('WAVETREND', {})
  const channelPeriod = periodParam(params.chLen, 10)
  const price = typicalPrice(bars)
  const distance = subtract(price, emaSeededWithSma(price, channelPeriod))
  // Signed distances would cancel out: 2 and −2 average 0, their sizes average 2.
  const deviation = realSpreads(emaSeededWithSma(absolute(distance), channelPeriod), price)
  // The 0 stands in where the deviation gives nothing to divide by.
  const wt1 = emaSeededWithSma(ratio(distance, scale(deviation, CCI_SCALE), 0), periodParam(params.avgLen, 21))
  return toResult('WAVETREND', { wt1, wt2: smaFullWindow(wt1, SIGNAL_PERIOD) })
}
