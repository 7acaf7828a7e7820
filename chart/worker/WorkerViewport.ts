/*
 * Answers what renderers ask about the visible part of a chart, without reaching back to the page.
 * The answers rest on two stores that are filled separately: bars, which the engine unpacks into
 * the object from `getAllCandles`, and the latest snapshot, which `update` swaps. Mapping between
 * prices, indexes and pixels goes to shared functions that take the snapshot, while questions
 * about bars combine its indexes with the bars held here. The two must therefore belong together,
 * so the engine unpacks new bars before it calls `update`.
 */
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { SessionTimeScale } from '#chart/engine/time/SessionTimeScale.ts'
import { timePartsInZone, type TimeParts } from '#chart/engine/time/TimeParts.ts'
import {
  getCandleCoords,
  getPercentBasePrice,
  indexToX,
  plotHeight,
  plotWidth,
  priceToY,
  xToIndex,
  yToPrice,
} from '#chart/engine/viewport/projection.ts'
import {
  getVisibleRange,
  type CandleCoords,
  type ReadonlyViewport,
  type ViewportConfig,
  type ViewportRange,
  type VisibleRange,
} from '#chart/engine/viewport/ReadonlyViewport.ts'
import { VisibleRangeCache } from '#chart/engine/viewport/VisibleRangeCache.ts'
import { candleSpacing } from '#chart/engine/viewport/window/geometry.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ScaleType } from '#packages/core/chart/ChartSettings.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import type { PostedViewport } from './messages.ts'

/**
 * The page's viewport as the worker sees it: the last snapshot, and the worker's copy of the bars. It maps with the
 * page's own functions, and is updated in place so that renderers can keep it. Ask it nothing before `hasSnapshot`.
 */
export class WorkerViewport implements ReadonlyViewport {
  /**
   * Filled in place and never replaced, so a reference that a renderer or the cache has taken
   * stays current.
   */
  private readonly bars = new ChartBars()
  private readonly timeScale = new SessionTimeScale()
  private readonly cache = new VisibleRangeCache(this)
  /**
   * The `!` hides from the compiler that this is undefined until the first `update`. A getter that
   * reads a field of it throws before then, whereas `getAllCandles` already works.
   */
  private snapshot!: PostedViewport

  get hasSnapshot(): boolean {
    return this.snapshot !== undefined
  }

  /**
   * Replaces the whole snapshot and merges nothing, so a posted viewport has to be complete.
   */
  update(snapshot: PostedViewport): void {
    this.snapshot = snapshot
  }

  /**
   * The time scale keeps these values between calls, because the snapshot does not carry them.
   * They must be set again when the instrument or the timeframe changes.
   */
  setMarketContext(instrument: SessionInstrument, timeframe: string): void {
    this.timeScale.setMarketContext(instrument.market ?? '', timeframe, instrument.symbol ?? '', instrument)
  }

  getConfig(): ViewportConfig {
    return this.snapshot.config
  }

  getChartWidth(): number {
    return plotWidth(this.snapshot.config)
  }

  getChartHeight(): number {
    return plotHeight(this.snapshot.config)
  }

  getAllCandles(): ChartBars {
    return this.bars
  }

  getVisibleRange(): VisibleRange {
    // These indexes were worked out on the page and are applied to the worker's bars, so they fit
    // only while both hold the same series.
    const { startIndex, endIndex, clipIndex } = this.snapshot
    return getVisibleRange(this.bars, startIndex, endIndex, clipIndex)
  }

  getVisibleCandles(): readonly Candle[] {
    return this.cache.getVisibleCandles()
  }

  getRange(): ViewportRange {
    // The price limits are the page's own and are not computed again from the bars.
    return this.cache.getRange({ min: this.snapshot.minPrice, max: this.snapshot.maxPrice })
  }

  getStartIndex(): number {
    return this.snapshot.startIndex
  }

  getEndIndex(): number {
    return this.snapshot.endIndex
  }

  getClipIndex(): number {
    return this.snapshot.clipIndex
  }

  getCandleWidth(): number {
    return this.snapshot.candleWidth
  }

  getCandleSpacing(): number {
    return candleSpacing(this.snapshot.candleWidth)
  }

  getScaleType(): ScaleType {
    return this.snapshot.scaleType
  }

  getInvertScale(): boolean {
    return this.snapshot.invertScale
  }

  getAutoScale(): boolean {
    return this.snapshot.autoScale
  }

  getPercentBasePrice(): number | null {
    return getPercentBasePrice(this.bars, this.snapshot.startIndex)
  }

  priceToY(price: number): number {
    // The bare name means the imported function, not this method, so nothing recurses. The same
    // holds for the mapping methods below.
    return priceToY(this.snapshot, price)
  }

  yToPrice(y: number): number {
    return yToPrice(this.snapshot, y)
  }

  indexToX(index: number): number {
    return indexToX(this.snapshot, index)
  }

  xToIndex(x: number): number {
    return xToIndex(this.snapshot, x)
  }

  getCandleCoords(candle: Candle, index: number): CandleCoords {
    return getCandleCoords(this.snapshot, candle, index)
  }

  indexToTime(index: number): number {
    return this.timeScale.indexToTime(index, this.bars, this.snapshot.typicalInterval)
  }

  timeToIndex(time: number): number {
    return this.timeScale.timeToIndex(time, this.bars, this.snapshot.typicalInterval)
  }

  /**
   * The default is read at each call, so it follows the latest snapshot.
   */
  getTimeParts(time: number, zone = this.snapshot.marketTimeZone): TimeParts {
    return timePartsInZone(time, zone)
  }

  getMarketTimezone(): string {
    return this.snapshot.marketTimeZone
  }

  getVersion(): number {
    return this.snapshot.version
  }

  /**
   * Comes from the worker's own bars, unlike `getVersion`, which repeats the number that the page
   * posted.
   */
  getDataVersion(): number {
    return this.bars.version
  }
}
