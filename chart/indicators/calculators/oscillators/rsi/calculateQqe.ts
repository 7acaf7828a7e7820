/*
 * Smooths the RSI, measures how much it moves from bar to bar, and lets qqeTrendLine trail it at a
 * multiple of that movement.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { absolute, change, scale } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma, rsiSeries } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { qqeTrendLine } from './qqeTrendLine.ts'

/** Quantitative qualitative estimation: a smoothed RSI with a trailing stop. Its range is smoothed twice. */
export function calculateQqe(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('QQE', {})
  const rsiLength = periodParam(params.rsiLen, 14)
  // An EMA of 2n − 1 bars weighs a new value by 2 / 2n = 1 / n, as Wilder's average of n does: a
  // length of 14 gives 27 and 1 / 14.
  const wilderPeriod = 2 * rsiLength - 1
  const qqeLine = emaSeededWithSma(rsiSeries(bars.close, rsiLength), periodParam(params.smoothing, 5))
  const range = emaSeededWithSma(emaSeededWithSma(absolute(change(qqeLine)), wilderPeriod), wilderPeriod)
  const distance = scale(range, paramOrDefault(params.qqeFactor, 4.236))
  // With NaN as the starting band the line stays empty until the range exists, then begins on the
  // lower band.
  return toResult('QQE', { qqeLine, qqeUpper: qqeTrendLine(qqeLine, distance, { band: NaN, isRising: true }) })
}
