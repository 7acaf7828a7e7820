/*
 * Builds a viewport's visible candles and range on demand and holds them until its version or data
 * version changes. Both getters drop stale results first, so repeated calls in between return the
 * same object, which callers share.
 */
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ReadonlyViewport, ViewportRange } from './ReadonlyViewport.ts'
import type { PriceRange } from './ViewportState.ts'

/** Caches the records that many passes ask a viewport for in one frame. Each is made once for a state of the view. */
export class VisibleRangeCache {
  private readonly viewport: ReadonlyViewport
  private version = -1
  private dataVersion = -1
  private candles: readonly Candle[] | undefined
  private range: ViewportRange | undefined

  constructor(viewport: ReadonlyViewport) {
    this.viewport = viewport
  }

  getVisibleCandles(): readonly Candle[] {
    this.dropStale()
    if (this.candles) return this.candles
    const { candles, start, end } = this.viewport.getVisibleRange()
    // Both ends count, so slots 5 to 7 give three records, while an empty window of 0 to -1 gives
    // none.
    return (this.candles = Array.from({ length: Math.max(0, end - start + 1) }, (_, i) => candles.at(start + i)!))
  }

  getRange({ min, max }: PriceRange): ViewportRange {
    this.dropStale()
    const startIndex = this.viewport.getStartIndex()
    const endIndex = this.viewport.getEndIndex()
    // Only the first call after a version change uses the prices passed in; later calls get the
    // stored range whatever they pass.
    return (this.range ??= {
      startIndex,
      endIndex,
      startTime: this.timeAt(startIndex),
      endTime: this.timeAt(endIndex),
      minPrice: min,
      maxPrice: max,
    })
  }

  private timeAt(index: number): number {
    const { length, time } = this.viewport.getAllCandles()
    // With fewer than two bars, any index gets the first bar's time, or 0 without bars.
    return length > 1 ? this.viewport.indexToTime(index) : (time[0] ?? 0)
  }

  private dropStale(): void {
    const version = this.viewport.getVersion()
    const dataVersion = this.viewport.getDataVersion()
    if (version === this.version && dataVersion === this.dataVersion) return
    this.version = version
    this.dataVersion = dataVersion
    this.candles = this.range = undefined
  }
}
