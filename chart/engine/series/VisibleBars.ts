import type { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'

export const PRICES = ['open', 'high', 'low', 'close'] as const

/**
 * The bars of one frame: position k holds bar `first` + k of the series. The columns are windows on the series' own,
 * so whoever writes a price calls `detachPrices` first.
 */
export class VisibleBars {
  first = 0
  length = 0
  open: Column = new Float64Array(0)
  high = this.open
  low = this.open
  close = this.open
  volume = this.open
  prevClose = this.open
  /** Whether each bar closed at its price limit, encoded as in `LIMIT_CODES`. */
  limitFlag: Int8Array = new Int8Array(0)
  private copies = new Float64Array(0)

  /** Points the columns at the bars from `first` to `last`, both included. */
  show(series: ChartBars, first: number, last: number): void {
    this.first = first
    this.length = Math.max(0, last - first + 1)
    const end = first + this.length
    this.open = series.open.subarray(first, end)
    this.high = series.high.subarray(first, end)
    this.low = series.low.subarray(first, end)
    this.close = series.close.subarray(first, end)
    this.volume = series.volume.subarray(first, end)
    this.prevClose = series.prevClose.subarray(first, end)
    this.limitFlag = series.limitFlag.subarray(first, end)
  }

  /** Replaces the four price columns by copies, which can be written without touching the series. */
  detachPrices(): void {
    const { length } = this
    if (this.copies.length < PRICES.length * length) this.copies = new Float64Array(2 * PRICES.length * length)
    for (const [n, price] of PRICES.entries()) {
      const copy = this.copies.subarray(n * length, (n + 1) * length)
      copy.set(this[price])
      this[price] = copy
    }
  }
}

/**
 * Returns the direction by which candles, volume and the legend colour a bar. One that closes at its open goes by the
 * close before it: a day locked at its lower limit has no body, and has fallen all the same.
 */
export function isBullishBar(open: number, close: number, prevClose = NaN): boolean {
  return close === open ? !(close < prevClose) : close > open
}
