import { findComparisonAnchor } from '#chart/engine/bars/comparison/rebaseComparison.ts'
import type { VisibleRange } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { percentFromBase } from '#packages/core/instruments/prices/priceChange.ts'

export interface ComparisonChange {
  close: number | null
  changePct: number | null
}

/** A comparison's close at a bar, and its change since the bar at which its line sets out. */
export function comparisonChangeAt(
  { candles, start, end }: VisibleRange,
  aligned: Column,
  index: number,
): ComparisonChange {
  const close = aligned[index] ?? NaN
  if (!Number.isFinite(close)) return { close: null, changePct: null }
  const anchor = findComparisonAnchor(candles, aligned, start, end)
  return { close, changePct: anchor < 0 ? null : percentFromBase(close, aligned[anchor]!) }
}
