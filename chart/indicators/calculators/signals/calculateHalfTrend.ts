/*
 * Walks the bars once, carrying a direction and a level, and writes the level to the column of the
 * current direction.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { bandsAround, finiteColumn } from '#chart/indicators/math/columns.ts'
import { priceChannel } from '#chart/indicators/math/extremes.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromFirstBar } from '#chart/indicators/math/prices.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/**
 * A line that trails the recent extremes and turns when one is broken. It is followed from the start, but shown once
 * the true range exists.
 */
export function calculateHalfTrend(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const high = finiteColumn(bars.high)
  const low = finiteColumn(bars.low)
  const { upper, lower } = priceChannel({ high, low }, periodParam(params.amplitude, 2))
  const atr = atrFromFirstBar(bars, periodParam(params.atrPeriod, 100))
  const line = emptyColumn(bars.length)
  const up = emptyColumn(bars.length)
  const down = emptyColumn(bars.length)
  let isRising = true
  let level = NaN
  for (let i = 0; i < bars.length; i++) {
    // The sum is not finite if any part is missing; such a bar leaves direction and level as they
    // were.
    if (!Number.isFinite(bars.close[i]! + upper[i]! + lower[i]!)) continue
    const wasRising: boolean = isRising
    // The channel of the bar before is used because the current one already contains this bar. If
    // both edges break, the rise wins.
    if (high[i]! > upper[i - 1]!) isRising = true
    else if (low[i]! < lower[i - 1]!) isRising = false

    const edge = isRising ? lower[i]! : upper[i]!
    // A turn jumps to the other edge; otherwise the level only tightens. In a rise at 10, a lower
    // edge of 9 leaves 10, and 11 lifts it to 11.
    if (isRising !== wasRising || Number.isNaN(level)) level = edge
    else level = isRising ? Math.max(level, edge) : Math.min(level, edge)

    if (Number.isNaN(atr[i])) continue
    const shown = isRising ? up : down
    shown[i] = line[i] = level
  }
  const bands = bandsAround(line, atr, Math.max(0, paramOrDefault(params.channelDeviation, 2)) / 2)
  return toResult('HALFTREND', { up, down, atrHigh: bands.upper, atrLow: bands.lower })
}
