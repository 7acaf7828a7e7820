/*
 * Divides the gap between two exponential averages of the close by the average true range, which
 * makes the line comparable across price levels. A smoothed copy of that line gives the signal.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { percentRatio, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromSecondBar } from '#chart/indicators/math/prices.ts'
import { emaDifference, emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { realSpreads } from '#packages/core/indicators/spread.ts'

/** MACD in percent of the average true range. Its histogram is never scaled. */
export function calculateMacdV(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const atr = realSpreads(atrFromSecondBar(bars, periodParam(params.atrPeriod, 14)), bars.close)
  // A gap of 3 with a true range of 2 gives 150.
  const macdv = percentRatio(emaDifference(bars.close, periodParam(params.fast, 12), periodParam(params.slow, 26)), atr)
  const signal = emaSeededWithSma(macdv, periodParam(params.signal, 9))
  // Both operands are already percentages, so 150 against a signal of 120 gives 30.
  return toResult('MACDV', { macdv, signal, histogram: subtract(macdv, signal) })
}
