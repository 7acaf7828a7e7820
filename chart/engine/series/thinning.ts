import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

type Prices = Pick<BarColumns, 'length' | 'high' | 'low' | 'close'>

/** Highs and lows by position among the visible bars. Only the kept positions have a value. */
interface Extremes {
  high: Float64Array
  low: Float64Array
}

/**
 * Returns the positions worth drawing when there are more bars than pixels, ascending; null when all are. The first
 * and the last bar stay, and of each run between them the close that strays furthest from the one kept before: peaks
 * survive.
 */
export function sampleBars({ length, close }: Prices, chartWidth: number): Int32Array | null {
  const count = Math.max(3, Math.floor(chartWidth))
  if (length <= count) return null

  const kept = new Int32Array(count)
  const runLength = (length - 2) / (count - 2)
  for (let run = 1; run < count - 1; run++) {
    const anchor = close[kept[run - 1]!]!
    const end = 1 + Math.round(run * runLength)
    let best = 1 + Math.round((run - 1) * runLength)
    for (let k = best + 1; k < end; k++) {
      if (Math.abs(close[k]! - anchor) > Math.abs(close[best]! - anchor)) best = k
    }
    kept[run] = best
  }
  kept[count - 1] = length - 1
  return kept
}

/** A kept bar stands for itself and the dropped bars after it, so that thinning hides no high and no low. */
export function downsampleExtremes(bars: Prices, kept: Int32Array | null): Extremes | null {
  if (!kept) return null
  const high = bars.high.slice(0, bars.length)
  const low = bars.low.slice(0, bars.length)
  for (let n = 0; n < kept.length; n++) {
    const at = kept[n]!
    const end = kept[n + 1] ?? bars.length
    for (let k = at + 1; k < end; k++) {
      high[at] = Math.max(high[at]!, high[k]!)
      low[at] = Math.min(low[at]!, low[k]!)
    }
  }
  return { high, low }
}
