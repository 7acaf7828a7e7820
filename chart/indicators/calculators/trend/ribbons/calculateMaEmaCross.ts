/*
 * Sets two kinds of average of the same closes side by side, each with its own period. Both
 * default to 10 bars, and the lines then differ only in weighting: equal within the window for
 * one, fading with age for the other.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import { emaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** A simple and an exponential average, without early values. */
export function calculateMaEmaCross(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('MAEMACROSS', {
    ma: smaFullWindow(bars.close, periodParam(params.maPeriod, 10)),
    ema: emaSeededWithSmaStrict(bars.close, periodParam(params.emaPeriod, 10)),
  })
}
