/*
 * Rates each bar by two ratios: its volume against the recent mean, and its range against an
 * average true range. Thresholds from the parameters then turn the pair into a class, and a
 * separate series tells whether the bar counts as rising. All four series are returned, so a
 * reader of the result can see the ratios behind a class.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, delay, ratio } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barRange } from '#chart/indicators/math/prices.ts'
import { trailingMean } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { atrWithFloor } from './atrWithFloor.ts'

/**
 * These numbers are stored in the `cls` series, so changing one changes the meaning of the data
 * for its readers.
 */
export const EffortClass = { normal: 0, stall: 1, followThrough: 2, quietNarrow: 3, lock: 4 } as const

const VOLUME_PERIOD = 20

/**
 * Sorts the bars by volume (the effort) against range (the result). A bar locked at one price is a class of its own.
 */
export function calculateEffortResult(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { open, high, low, close, volume } = bars
  const highVolume = clamp(paramOrDefault(params.hiVol, 1.8), 0.5, 10)
  const lowVolume = clamp(paramOrDefault(params.loVol, 0.6), 0.05, 2)
  const narrow = clamp(paramOrDefault(params.narrow, 0.7), 0.1, 3)
  const wide = clamp(paramOrDefault(params.wide, 1.2), 0.2, 5)
  // The delay compares a bar with the mean before it, so a volume spike doesn't raise its own
  // yardstick. The first bar has no earlier mean and is set to 0.
  const relVol = ratio(volume, delay(trailingMean(volume, VOLUME_PERIOD)), 0).fill(0, 0, 1)
  const spread = ratio(barRange(bars), atrWithFloor(bars))

  const isLocked = (i: number) => high[i] === low[i] && open[i] === low[i] && close[i] === low[i]
  const cls = buildColumn(bars.length, (i) => {
    // This must come first: a locked bar has a range of 0 and would otherwise pass as narrow.
    if (isLocked(i)) return EffortClass.lock
    // The limits are set independently, so `narrow` may exceed `wide`. A bar that meets both is
    // then a stall.
    if (relVol[i]! >= highVolume && spread[i]! <= narrow) return EffortClass.stall
    if (relVol[i]! >= highVolume && spread[i]! >= wide) return EffortClass.followThrough
    return relVol[i]! <= lowVolume && spread[i]! <= narrow ? EffortClass.quietNarrow : EffortClass.normal
  })
  // A locked bar opens and closes at one price, so it is judged by the previous close: locked at
  // 11 after 12, it gives 0.
  const up = buildColumn(bars.length, (i) => Number(close[i]! >= (i > 0 && isLocked(i) ? close[i - 1]! : open[i]!)))
  return toResult('EFFORT_RESULT', { relVol, spread, cls, up })
}
