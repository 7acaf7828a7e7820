/*
 * Combines a price channel with average true range to give one trailing stop for each direction,
 * and shares that step with the Chande Kroll calculation.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { addScaled } from '#chart/indicators/math/columns.ts'
import { priceChannel } from '#chart/indicators/math/extremes.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromSecondBar } from '#chart/indicators/math/prices.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Stops that hang some true ranges below the highest high and above the lowest low. */
export function calculateChandelier(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('CHANDELIER', {})
  return toResult(
    'CHANDELIER',
    chandelierStops(bars, periodParam(params.period, 22), paramOrDefault(params.multiplier, 3)),
  )
}

/**
 * Both callers return early when there are no bars. They also resolve the defaults, so period and
 * multiplier arrive here as plain numbers.
 */
export function chandelierStops(bars: BarColumns, period: number, multiplier: number) {
  const { upper, lower } = priceChannel(bars, period)
  const atr = atrFromSecondBar(bars, period)
  // With a high of 120, a low of 100, a range of 2 and a multiplier of 3, the long stop is 114 and
  // the short stop 106.
  return { longStop: addScaled(upper, atr, -multiplier), shortStop: addScaled(lower, atr, multiplier) }
}
