/*
 * Compounds the close's relative change into two running indexes, each moving on its own side of a
 * volume change, and smooths both with the same EMA period.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

const START_VALUE = 1000

/** Two indexes that follow the close: one only on bars of shrinking volume, one only on bars of growing volume. */
export function calculateNviPvi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.emaPeriod, 255)
  const nvi = volumeIndex(bars, -1)
  const pvi = volumeIndex(bars, 1)
  return toResult('NVI_PVI', { nvi, pvi, nviEma: emaSeededWithSma(nvi, period), pviEma: emaSeededWithSma(pvi, period) })
}

function volumeIndex({ length, close, volume }: BarColumns, volumeDirection: 1 | -1): Column {
  const index = new Float64Array(length).fill(START_VALUE)
  for (let i = 1; i < length; i++) {
    // Equal volumes give a sign of 0, which matches neither direction, so both indexes hold. They
    // also hold after a close of 0, where the division would put Infinity or NaN into every later
    // bar.
    const follows = Math.sign(volume[i]! - volume[i - 1]!) === volumeDirection && close[i - 1] !== 0
    index[i] = follows ? index[i - 1]! * (close[i]! / close[i - 1]!) : index[i - 1]!
  }
  return index
}
