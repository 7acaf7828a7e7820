import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn } from '#chart/indicators/math/columns.ts'
import { windowExtremeIndex, type Side } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** How recent the highest high and the lowest low of `period` + 1 bars are, from 0 to 100. */
export function calculateAroon(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 25)
  return toResult('AROON', { aroonUp: aroonLine(bars, period, 'high'), aroonDown: aroonLine(bars, period, 'low') })
}

/** Of equal extremes the current bar wins, else the earliest. */
export function aroonLine(bars: BarColumns, period: number, side: Side): Column {
  const prices = bars[side]
  const extremeAt = windowExtremeIndex(prices, period + 1, side)
  return buildColumn(bars.length, (i) => {
    const age = prices[i] === prices[extremeAt[i]!] ? 0 : i - extremeAt[i]!
    return ((period - age) / period) * 100
  })
}
