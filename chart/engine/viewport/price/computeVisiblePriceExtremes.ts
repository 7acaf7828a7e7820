import { comparisonRebaseFactor, findComparisonAnchor } from '#chart/engine/bars/comparisons.ts'
import { getPercentBasePrice } from '#chart/engine/viewport/projection.ts'
import { clippedEnd, getVisibleRange, type VisibleRange } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { PriceRange, ViewportState } from '#chart/engine/viewport/ViewportState.ts'
import type { PlacedPriceSource } from './PriceSources.ts'

const NO_EXTREMES: PriceRange = { min: 1, max: 1 }

export function computeVisiblePriceExtremes(state: ViewportState): PriceRange {
  const { candles, startIndex, endIndex, clipIndex, scaleType } = state
  const visible = getVisibleRange(candles, startIndex, endIndex, clipIndex)
  const floor = scaleType === 'log' ? 0 : -Infinity
  const anchorPrice = scaleType === 'percent' ? getPercentBasePrice(candles, startIndex) : null

  // A low of zero or below among positive bars is mostly a hole in the feed. Where no other bars show, it is real.
  let extremes = barExtremes(visible, 0)
  if (extremes.min > extremes.max) extremes = barExtremes(visible, -Infinity)

  let { min, max } = extremes
  for (const source of state.priceSources.all) {
    const { values, firstIndex } = source
    const factor = source.rebase ? rebaseFactor(source, visible, anchorPrice) : 1
    // The range extends past the last bar, because some indicators plot into the future.
    const last = Math.min(clippedEnd(endIndex, clipIndex) - firstIndex, values.length - 1)
    for (let i = Math.max(0, visible.start - firstIndex); i <= last; i++) {
      const value = (values[i] ?? NaN) * factor
      if (!(value > floor && value < Infinity)) continue
      if (value < min) min = value
      if (value > max) max = value
    }
  }
  return min <= max ? { min, max } : NO_EXTREMES
}

function barExtremes({ candles, start, end }: VisibleRange, floor: number): PriceRange {
  const { high: highs, low: lows } = candles
  let min = Infinity
  let max = -Infinity
  for (let i = start; i <= end; i++) {
    const high = highs[i]!
    const low = lows[i]!
    if (!(low > floor && high >= low && high < Infinity)) continue
    if (low < min) min = low
    if (high > max) max = high
  }
  return { min, max }
}

/** Returns NaN when the source never has a price together with the bars, so that none of its values counts. */
function rebaseFactor(
  { values, firstIndex }: PlacedPriceSource,
  { candles, start, end }: VisibleRange,
  anchorPrice: number | null,
): number {
  const anchor = findComparisonAnchor(candles, values, start, end, firstIndex)
  return anchor < 0 ? NaN : comparisonRebaseFactor(candles, values, anchor, anchorPrice, firstIndex)
}
