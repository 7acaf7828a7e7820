/*
 * Runs a second window over the raw stops of the chandelier calculation, so each side shows the
 * stop nearest to price among the recent ones.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { windowExtreme, type Side } from '#chart/indicators/math/extremes.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { chandelierStops } from './calculateChandelier.ts'

/** The tightest of the last `stopLen` chandelier stops on either side. */
export function calculateChandeKroll(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('CHANDEKROLL', {})
  const period = periodParam(params.period, 10)
  const stopLength = periodParam(params.stopLen, 9)
  const { longStop, shortStop } = chandelierStops(bars, period, paramOrDefault(params.multiplier, 1))
  // A long stop lies below price, so the highest is the tightest; for short stops it is the
  // lowest. With the defaults 10 and 9, `fill` blanks indexes 0 to 16 and the first value can
  // appear at 17.
  const tightest = (stops: Column, side: Side) =>
    windowExtreme(stops, stopLength, side).fill(NaN, 0, period + stopLength - 2)
  return toResult('CHANDEKROLL', { longStop: tightest(longStop, 'high'), shortStop: tightest(shortStop, 'low') })
}
