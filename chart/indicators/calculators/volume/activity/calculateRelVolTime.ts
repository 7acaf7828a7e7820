import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barSpacingMs, marketTimeOfDayMs } from '#chart/indicators/math/sessions.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'

/** The volume against its mean at the same time of day on the last `lookback` days that traded at that time. */
export function calculateRelVolTime(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { time, volume } = bars
  const lookback = periodParam(params.lookback, 20)
  const dayBefore = sameTimeDayBefore(time)
  const relVol = buildColumn(bars.length, (i) => {
    let sum = 0
    let count = 0
    for (let j = dayBefore[i]!; j >= 0 && count < lookback; j = dayBefore[j]!) {
      sum += volume[j]!
      count++
    }
    if (count === 0) return NaN
    return sum === 0 ? 0 : volume[i]! / (sum / count)
  })
  return toResult('RELVOL_TIME', { relVol })
}

/** For each bar, the latest earlier one at its time of day; negative where there is none. */
function sameTimeDayBefore(time: Column): Int32Array {
  const spacingMs = barSpacingMs(time)
  const indexes = new Int32Array(time.length)
  // Counting back also serves bars that do not divide the day, whose clock times never come round again.
  if (spacingMs >= DAY_MS || time.at(-1)! - time[0]! === (time.length - 1) * spacingMs) {
    const barsPerDay = Math.max(1, Math.round(DAY_MS / spacingMs))
    return indexes.map((_, i) => i - barsPerDay)
  }
  const timeOfDayMs = marketTimeOfDayMs(time, spacingMs)
  const latestAt = new Map<number, number>()
  for (let i = 0; i < time.length; i++) {
    indexes[i] = latestAt.get(timeOfDayMs[i]!) ?? -1
    latestAt.set(timeOfDayMs[i]!, i)
  }
  return indexes
}
