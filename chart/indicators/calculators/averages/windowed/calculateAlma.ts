/*
 * Turns period, offset and sigma into a bell-shaped set of weights and averages each window of
 * closes with it.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { kernelMeanSeries } from '#chart/indicators/math/rescanning.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** Arnaud Legoux average: a bell of weights whose peak `offset` moves from the oldest bar (0) to the newest (1). */
export function calculateAlma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 9)
  // Clamping keeps the peak inside the window. The defaults give floor(0.85 * 8) = 6, the seventh
  // of nine positions.
  const peak = Math.floor(clamp(paramOrDefault(params.offset, 0.85), 0, 1) * (period - 1))
  // The lower bound of 0.01 keeps a sigma of zero or less from dividing by zero or turning the
  // width negative.
  const width = period / Math.max(0.01, paramOrDefault(params.sigma, 6))
  const alma = kernelMeanSeries(bars.close, period, (position) => Math.exp(-0.5 * ((position - peak) / width) ** 2))
  return toResult('ALMA', { alma })
}
