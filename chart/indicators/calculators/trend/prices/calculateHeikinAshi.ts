import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, midpoint } from '#chart/indicators/math/columns.ts'
import { averagePrice } from '#chart/indicators/math/prices.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Averaged candles. After a candle that opens or closes at or below 0, the next opens from its own bar. */
export function calculateHeikinAshi(bars: BarColumns): IndicatorResult {
  const { open, high, low, close } = bars
  const haClose = averagePrice(bars)
  const haOpen = midpoint(open, close)
  for (let i = 1; i < bars.length; i++) {
    if (haOpen[i - 1]! > 0 && haClose[i - 1]! > 0) haOpen[i] = (haOpen[i - 1]! + haClose[i - 1]!) / 2
  }
  return toResult('HEIKIN_ASHI', {
    haOpen,
    haHigh: buildColumn(bars.length, (i) => Math.max(high[i]!, haOpen[i]!, haClose[i]!)),
    haLow: buildColumn(bars.length, (i) => Math.min(low[i]!, haOpen[i]!, haClose[i]!)),
    haClose,
  })
}
