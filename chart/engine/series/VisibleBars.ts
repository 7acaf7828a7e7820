import type { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import type { ViewportRange } from '#chart/engine/viewport/ReadonlyViewport.ts'

const COPIED_COLUMNS = ['open', 'high', 'low', 'close', 'volume', 'prevClose'] as const

export function firstVisibleIndex(range: Pick<ViewportRange, 'startIndex'>): number {
  return Math.max(0, Math.trunc(range.startIndex))
}

/**
 * The bars of one frame: position k holds bar `first` + k of the series. They are a copy, so that the live bar can be
 * eased without touching the series. The columns are reused and may be longer than `length`.
 */
export class VisibleBars {
  first = 0
  length = 0
  open = new Float64Array(0)
  high = this.open
  low = this.open
  close = this.open
  volume = this.open
  prevClose = this.open
  /** See `LIMIT_CODES`. */
  limitFlag = new Int8Array(0)

  /** `last` is inclusive. */
  copy(series: ChartBars, first: number, last: number): void {
    this.first = first
    this.length = Math.max(0, last - first + 1)
    if (this.length > this.open.length) {
      for (const name of COPIED_COLUMNS) this[name] = new Float64Array(this.length * 2)
      this.limitFlag = new Int8Array(this.length * 2)
    }
    const end = first + this.length
    for (const name of COPIED_COLUMNS) this[name].set(series[name].subarray(first, end))
    this.limitFlag.set(series.limitFlag.subarray(first, end))
  }
}
