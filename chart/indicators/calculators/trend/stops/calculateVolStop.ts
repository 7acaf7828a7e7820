/*
 * Carries a side, the best close since the last turn and a stop level from bar to bar. Because
 * side is 1 or -1, the same formulas serve both trends. The level moves only with the trend until
 * a close passes it.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { scale } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromFirstBar } from '#chart/indicators/math/prices.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** A stop that trails the trend's best close. Direction 1 is rising; the first one is read from the bar after. */
export function calculateVolStop(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close } = bars
  const period = periodParam(params.atrPeriod, 20)
  const stop = emptyColumn(bars.length)
  const direction = emptyColumn(bars.length)
  // This also ensures that the close at index period, which decides the first side, exists.
  if (bars.length < period + 2) return toResult('VOLSTOP', { stop, direction })

  const distance = scale(atrFromFirstBar(bars, period), paramOrDefault(params.multiplier, 2))
  let side = close[period]! > close[period - 1]! ? 1 : -1
  let bestClose = close[period - 1]!
  let level = bestClose - side * distance[period - 1]!
  stop[period - 1] = level
  direction[period - 1] = side
  for (let i = period; i < bars.length; i++) {
    const further = side === 1 ? Math.max : Math.min
    bestClose = further(bestClose, close[i]!)
    // A wider range cannot loosen the stop: rising, with a best close of 110, a distance of 12 and
    // a level of 100, the new 98 is dropped.
    level = further(level, bestClose - side * distance[i]!)
    // A close exactly on the level does not turn the trend.
    if (side * close[i]! < side * level) {
      side = -side
      // The old extreme belongs to the ended trend, so both values restart here: turning down at
      // 95 with a distance of 6 puts the level at 101.
      bestClose = close[i]!
      level = bestClose - side * distance[i]!
    }
    stop[i] = level
    direction[i] = side
  }
  return toResult('VOLSTOP', { stop, direction })
}
