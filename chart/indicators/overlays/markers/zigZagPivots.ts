import { lastAtOrBefore } from '#chart/engine/time/slotMapping.ts'
import { clippedEnd } from '#chart/engine/viewport/VisibleRangeCache.ts'
import type { IndexRange } from '#chart/indicators/strokes/seriesValues.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'

export interface Pivot {
  index: number
  price: number
  isHigh: boolean
  /** The latest of all, which may still move. */
  isLast: boolean
}

/** A series never changes, so it is looked through once. */
const indexesBySeries = new WeakMap<Column, Column>()

/** The pivots in the range, and the nearest one on either side of it; none after a replay's `clipIndex`. */
export function pivotsAround(prices: Column, { startIndex, endIndex }: IndexRange, clipIndex: number): Pivot[] {
  const indexes = pivotIndexes(prices)
  const last = lastAtOrBefore(indexes, clippedEnd(Infinity, clipIndex))
  const from = Math.max(0, lastAtOrBefore(indexes, startIndex - 1))
  const to = Math.min(last, lastAtOrBefore(indexes, endIndex) + 1)
  const priceOf = (pivot: number) => prices[indexes[pivot]!]!
  const pivots: Pivot[] = []
  for (let pivot = from; pivot <= to; pivot++) {
    const neighbour = pivot > 0 ? pivot - 1 : Math.min(1, last)
    const price = priceOf(pivot)
    pivots.push({ index: indexes[pivot]!, price, isHigh: price >= priceOf(neighbour), isLast: pivot === last })
  }
  return pivots
}

function pivotIndexes(prices: Column): Column {
  const known = indexesBySeries.get(prices)
  if (known) return known
  const found: number[] = []
  for (let i = 0; i < prices.length; i++) if (Number.isFinite(prices[i])) found.push(i)
  const indexes = Float64Array.from(found)
  indexesBySeries.set(prices, indexes)
  return indexes
}
