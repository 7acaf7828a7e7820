/*
 * Trails the close with a stop in a single pass, where each stop depends on the one before. A bar
 * first gets a fresh stop on the side its close is on, and that stop is then held back if it would
 * loosen.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { scale } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromFirstBar } from '#chart/indicators/math/prices.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** A stop that trails the close by `keyValue` true ranges. Direction 1 is rising, and so it starts. */
export function calculateUtBot(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close } = bars
  const period = periodParam(params.atrPeriod, 10)
  const stop = emptyColumn(bars.length)
  const direction = emptyColumn(bars.length)
  if (bars.length < period + 2) return toResult('UTBOT', { stop, direction })

  const distance = scale(atrFromFirstBar(bars, period), paramOrDefault(params.keyValue, 1))
  stop[period - 1] = close[period - 1]! - distance[period - 1]!
  direction[period - 1] = 1
  for (let i = period; i < bars.length; i++) {
    const previous = stop[i - 1]!
    // A close exactly on the previous stop counts as falling.
    const side = close[i]! > previous ? 1 : -1
    stop[i] = close[i]! - side * distance[i]!
    direction[i] = side
    // After two closes above the previous stop it may only rise: with a previous stop of 95, a
    // close of 100 and a distance of 8, the fresh 92 gives way to 95. When the close has just
    // crossed, neither branch applies and the fresh stop stands.
    if (Math.min(close[i]!, close[i - 1]!) > previous) stop[i] = Math.max(previous, stop[i]!)
    else if (Math.max(close[i]!, close[i - 1]!) < previous) stop[i] = Math.min(previous, stop[i]!)
  }
  return toResult('UTBOT', { stop, direction })
}
