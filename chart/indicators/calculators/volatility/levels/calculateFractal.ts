/*
 * Marks local turning points by comparing each bar with its neighbours, once for highs and once
 * for lows.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { SIGN_OF_SIDE, type Side } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Williams fractals: highs and lows that stand strictly beyond their neighbours on both sides. */
export function calculateFractal(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // A period of 5 looks 2 bars to each side; an even 4 does the same.
  const reach = Math.floor(periodParam(params.period, 5) / 2)
  return toResult('FRACTAL', { upFractal: fractals(bars, 'high', reach), downFractal: fractals(bars, 'low', reach) })
}

function fractals(bars: BarColumns, side: Side, reach: number): Column {
  const prices = bars[side]
  const sign = SIGN_OF_SIDE[side]
  const marks = emptyColumn(bars.length)
  // These bounds keep both neighbours inside the columns, so the newest `reach` bars stay unmarked
  // until later bars arrive.
  for (let i = reach; i < bars.length - reach; i++) {
    // The sign turns lows around, so one greater-than test serves both sides.
    const price = sign * prices[i]!
    let step = 1
    // A tie ends the scan, so two equal highs within reach of each other leave both unmarked.
    while (step <= reach && price > sign * prices[i - step]! && price > sign * prices[i + step]!) step++
    if (step > reach) marks[i] = prices[i]!
  }
  return marks
}
