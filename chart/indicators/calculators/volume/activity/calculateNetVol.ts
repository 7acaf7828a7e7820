/*
 * Signs the volume by the bar's own open and close, regardless of the previous close.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn } from '#chart/indicators/math/columns.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The volume, negative where the bar closed below its open. */
export function calculateNetVol(bars: BarColumns): IndicatorResult {
  const { open, close, volume } = bars
  // An unchanged bar stays positive. Subtracting from 0 avoids the −0 that negating a zero volume
  // would give.
  return toResult('NETVOL', {
    netVol: buildColumn(bars.length, (i) => (close[i]! >= open[i]! ? volume[i]! : 0 - volume[i]!)),
  })
}
