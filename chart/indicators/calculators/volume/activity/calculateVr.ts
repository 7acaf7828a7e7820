/*
 * Sums volume separately for rising, falling and unchanged closes, then sets the first two against
 * each other and smooths the result.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { addScaled, percentRatio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { amountsOnMove } from '#chart/indicators/math/prices.ts'
import { rollingSum, smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/**
 * Reading for a window where the divisor is zero. It is no upper limit, as a tiny falling volume
 * can give more.
 */
const WITHOUT_FALLING_VOLUME = 999

/** Volume ratio: the volume of rises in percent of that of falls. Unchanged bars give half to each. */
export function calculateVr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 26)
  const volumeOn = (direction: 1 | 0 | -1) => rollingSum(amountsOnMove(bars.close, direction, bars.volume), period)
  const unchanged = volumeOn(0)
  // Rises of 600, falls of 300 and 200 unchanged give 700 against 400, so 175.
  const vr = percentRatio(
    addScaled(volumeOn(1), unchanged, 0.5),
    addScaled(volumeOn(-1), unchanged, 0.5),
    WITHOUT_FALLING_VOLUME,
  )
  return toResult('VR', { vr, mavr: smaFullWindow(vr, periodParam(params.maPeriod, 6)) })
}
