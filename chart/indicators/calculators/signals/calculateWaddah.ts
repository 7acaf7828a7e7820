/*
 * Produces three columns to be read against each other: a scaled momentum, a band width and a
 * threshold taken from the true range. The first two start from the same closes, the third from
 * the bars themselves, and each has its own period and multiplier.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { change, scale, subtract } from '#chart/indicators/math/columns.ts'
import { intParamFromKeys, paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromFirstBar, finiteCloses } from '#chart/indicators/math/prices.ts'
import { stdDevFullWindow } from '#chart/indicators/math/rolling.ts'
import { emaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { bandMultiplierParam } from './bandMultiplierParam.ts'

/** Waddah Attar explosion: the change of a MACD line, beside the Bollinger width and a dead zone of true range. */
export function calculateWaddah(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const close = finiteCloses(bars)
  const fast = emaSeededWithSmaStrict(close, intParamFromKeys(params, ['fast', 'fastPeriod', 'fastLength'], 20))
  const slow = emaSeededWithSmaStrict(close, intParamFromKeys(params, ['slow', 'slowPeriod', 'slowLength'], 40))
  const bandPeriod = intParamFromKeys(params, ['bbLen', 'bandPeriod', 'bbPeriod', 'bbLength'], 20)
  const atr = atrFromFirstBar(bars, intParamFromKeys(params, ['atrPeriod', 'deadZonePeriod'], 100))
  // If fast less slow goes from 1.0 to 1.2, the default factor of 150 gives a trend of 30. The
  // explosion doubles the band multiplier because it spans both sides of the mean: a deviation of
  // 2 at multiplier 2 gives 8.
  return toResult('WADDAH', {
    trend: scale(change(subtract(fast, slow)), paramOrDefault(params.sensitivity, 150)),
    explosion: scale(stdDevFullWindow(close, bandPeriod), 2 * bandMultiplierParam(params)),
    deadZone: scale(atr, Math.max(0, paramOrDefault(params.deadZoneMultiplier, 3.7))),
  })
}
