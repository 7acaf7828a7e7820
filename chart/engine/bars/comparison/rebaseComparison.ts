import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

type Closes = Pick<BarColumns, 'length' | 'close'>
type Values = ArrayLike<number | null | undefined>

/** The first bar of the range at which both series have a positive price, or -1. `values[0]` belongs to `firstIndex`. */
export function findComparisonAnchor(
  candles: Closes,
  values: Values,
  start: number,
  end: number,
  firstIndex = 0,
): number {
  const last = Math.min(end, candles.length - 1)
  for (let i = Math.max(0, Math.floor(start)); i <= last; i++) {
    if (isPrice(values[i - firstIndex] ?? NaN) && isPrice(candles.close[i]!)) return i
  }
  return -1
}

/** What makes the comparison start on the chart's close at the anchor, or on the percent scale's zero. */
export function comparisonRebaseFactor(
  candles: Closes,
  values: Values,
  anchor: number,
  percentBase: number | null,
  firstIndex = 0,
): number {
  const base = percentBase !== null && percentBase > 0 ? percentBase : candles.close[anchor]!
  return base / values[anchor - firstIndex]!
}

function isPrice(value: number): boolean {
  return value > 0 && value < Infinity
}
