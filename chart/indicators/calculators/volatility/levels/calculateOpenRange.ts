/*
 * Splits the bars into sessions, measures the high and low of each opening window and writes them
 * as flat lines across that session.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barSpacingMs, splitSessions } from '#chart/indicators/math/sessions.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'

/**
 * The range of each session's first minutes, drawn over the whole session. Daily bars all get the first bar's range.
 */
export function calculateOpenRange(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { time, high, low } = bars
  const spacingMs = barSpacingMs(time)
  // With a window of 0 the scan below stops at once, so only the bar that starts the session
  // counts.
  const windowMs = spacingMs < DAY_MS ? paramOrDefault(params.minutes, 30) * MINUTE_MS : 0
  const orHigh = emptyColumn(bars.length)
  const orLow = emptyColumn(bars.length)
  for (const { start, end } of splitSessions(time, spacingMs)) {
    const windowEndMs = time[start]! + windowMs
    // A past session whose last bar still lies inside the window is left empty. The newest session
    // is exempt, so its range shows while it forms.
    const endedWithinWindow = end < bars.length && time[end - 1]! < windowEndMs
    if (endedWithinWindow) continue
    let highest = high[start]!
    let lowest = low[start]!
    // The window's end is exclusive: 30 minutes of 5-minute bars take in six bars.
    for (let i = start + 1; i < end && time[i]! < windowEndMs; i++) {
      highest = Math.max(highest, high[i]!)
      lowest = Math.min(lowest, low[i]!)
    }
    orHigh.fill(highest, start, end)
    orLow.fill(lowest, start, end)
  }
  return toResult('OPENRANGE', { orHigh, orLow })
}
