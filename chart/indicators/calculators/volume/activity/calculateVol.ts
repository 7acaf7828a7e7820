import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn } from '#chart/indicators/math/columns.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Each bar's volume; `colors` is 1 where it closed at or above its open, else −1. */
export function calculateVol(bars: BarColumns): IndicatorResult {
  const { open, close, volume } = bars
  return toResult('VOL', {
    volume: volume.slice(),
    colors: buildColumn(bars.length, (i) => (close[i]! >= open[i]! ? 1 : -1)),
  })
}
