import type { ChartBars, BarsMark } from '#chart/engine/bars/ChartBars.ts'
import { PRICE_OF_BAR, type PriceSourceName } from '#packages/core/indicators/priceSources.ts'

/** The running sums of a weighted mean and variance, before the bar `next`. */
interface Sums {
  next: number
  weight: number
  mean: number
  squares: number
  /** Without any volume in the range, as with some indices, every bar weighs the same. */
  isByVolume: boolean
}

/**
 * The volume-weighted average price from one bar on, and its standard deviation. It remembers the sums before the last
 * bar, so that a tick or a new bar costs the same however long the history is.
 */
export class AnchoredVwapSeries {
  /** Both count from the anchor's bar, and are NaN until a bar has weight. */
  readonly vwap: number[] = []
  readonly stdDev: number[] = []

  private known: { bars: ChartBars; mark: BarsMark; key: string; beforeLast: Sums } | undefined

  update(bars: ChartBars, anchorIndex: number, endIndex: number, source: PriceSourceName): void {
    const key = `${anchorIndex}|${source}`
    const sums = this.resume(bars, key, endIndex) ?? {
      next: anchorIndex,
      weight: 0,
      mean: 0,
      squares: 0,
      isByVolume: hasVolume(bars, anchorIndex, endIndex),
    }
    this.vwap.length = this.stdDev.length = sums.next - anchorIndex
    while (sums.next < endIndex) this.addBar(bars, source, sums)
    this.known = { bars, mark: bars.mark(), key, beforeLast: { ...sums } }
    this.addBar(bars, source, sums)
  }

  /** Returns the remembered sums, if all that went into them still holds. */
  private resume(bars: ChartBars, key: string, endIndex: number): Sums | undefined {
    const { known } = this
    if (known?.bars !== bars || known.key !== key) return undefined
    const sums = known.beforeLast
    if (sums.next > Math.min(endIndex, bars.firstChangedSince(known.mark))) return undefined
    const isByVolume = (sums.isByVolume && sums.weight > 0) || hasVolume(bars, sums.next, endIndex)
    return isByVolume === sums.isByVolume ? sums : undefined
  }

  private addBar(bars: ChartBars, source: PriceSourceName, sums: Sums): void {
    const price = PRICE_OF_BAR[source](bars, sums.next)
    const weight = sums.isByVolume ? bars.volume[sums.next]! : 1
    if (weight > 0 && Number.isFinite(price)) {
      const delta = price - sums.mean
      sums.weight += weight
      sums.mean += (weight / sums.weight) * delta
      sums.squares += weight * delta * (price - sums.mean)
    }
    this.vwap.push(sums.weight > 0 ? sums.mean : NaN)
    this.stdDev.push(Math.sqrt(Math.max(0, sums.squares / sums.weight)))
    sums.next++
  }
}

function hasVolume({ volume }: ChartBars, first: number, last: number): boolean {
  for (let i = first; i <= last; i++) if (volume[i]! > 0) return true
  return false
}
