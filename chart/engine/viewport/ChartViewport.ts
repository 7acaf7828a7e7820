import type { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { PanInertia, type InertiaWindow } from '#chart/engine/time/PanInertia.ts'
import type { TimeParts } from '#chart/engine/time/TimeParts.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { clampVerticalScale, type ScaleType } from '#packages/core/chart/ChartSettings.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import {
  appendBar,
  clipBars,
  prependBars,
  replaceBarsAfresh,
  replaceBarsInPlace,
  replaceReplayBars,
  updateLastBar,
} from './changeBars.ts'
import { computeTransformCoefficients } from './computeTransformCoefficients.ts'
import { DEFAULT_PADDING } from './options.ts'
import { panPriceRange, zoomPriceRange } from './price/manualRange.ts'
import type { PriceSourceKind } from './price/PriceSources.ts'
import { recalcPriceRange, shownRange, startTracking } from './price/recalcPriceRange.ts'
import {
  getCandleCoords,
  getPercentBasePrice,
  indexToX,
  plotHeight,
  plotWidth,
  priceToY,
  xToIndex,
  yToPrice,
  type TransformCoefficients,
  type ViewportSnapshot,
} from './projection.ts'
import {
  getVisibleRange,
  type CandleCoords,
  type PriceSource,
  type ReadonlyViewport,
  type ViewportConfig,
  type ViewportPadding,
  type ViewportRange,
  type VisibleRange,
} from './ReadonlyViewport.ts'
import { createViewportState, type ViewportState } from './ViewportState.ts'
import { VisibleRangeCache } from './VisibleRangeCache.ts'
import {
  candleSpacing,
  computeDefaultCandleWidth,
  defaultRightOffsetBars,
  visibleCandleCount,
} from './window/geometry.ts'
import { panWindow, zoomWindow } from './window/panAndZoom.ts'
import {
  fitWidthToWindow,
  placeEarliestWindow,
  placeLatestWindow,
  placeRange,
  placeRightEdge,
  restoreVisibleRange,
} from './window/placeWindow.ts'
import { changeRightLabelWidth, resizeWindow } from './window/resizeWindow.ts'

interface ChartViewportOptions {
  window: InertiaWindow
  padding?: Partial<ViewportPadding>
}

/**
 * What one chart shows: its bars, the window of slots, the candle width, the price range, and the transforms between
 * these and the screen. Every operation takes effect at once and none draws: the caller asks for a frame.
 *
 * The horizontal rules are in `window/`, the vertical ones in `price/`, the arrival of bars in `changeBars.ts`.
 */
export class ChartViewport extends Owner implements ReadonlyViewport {
  private readonly state: ViewportState
  private readonly cache = new VisibleRangeCache(this)
  private transform: TransformCoefficients
  private version = 0

  constructor({ window, padding }: ChartViewportOptions) {
    super()
    const config = { width: 0, height: 0, padding: { ...DEFAULT_PADDING, ...padding } }
    this.state = createViewportState(config, this.own(new PanInertia(window)))
    this.transform = computeTransformCoefficients(this.state)
  }

  /** Copies the bars. `replayShift` keeps the window and the clip on their bars though the series ends earlier. */
  setCandles(candles: readonly Candle[], keepPosition = false, replayShift = false): void {
    const state = this.state
    if (!keepPosition) {
      state.replayClipView = null
      state.replayDataLength = 0
    }
    if (!keepPosition || !this.hasBars || candles.length === 0) replaceBarsAfresh(state, candles)
    else if (replayShift) replaceReplayBars(state, candles)
    else replaceBarsInPlace(state, candles)
    this.recalculate()
  }

  /** Leaves `getVersion` alone unless the price range moves, so that a tick can be drawn as a partial frame. */
  updateLastCandle(candle: Candle): void {
    if (updateLastBar(this.state, candle)) this.commit()
  }

  appendNewCandle(candle: Candle): void {
    if (appendBar(this.state, candle)) this.recalculate()
  }

  /** The view stays on its bars. Returns how many were really added: bars already loaded are dropped. */
  prependCandles(candles: readonly Candle[]): number {
    const added = prependBars(this.state, candles)
    if (added > 0) this.recalculate()
    return added
  }

  /** Hides the bars after `index`; -1 shows all. With `freeze` the rest stay on their pixels; returns whether they do. */
  setClipIndex(index: number, freeze = false): boolean {
    clipBars(this.state, index, freeze)
    this.recalculate()
    return this.state.replayClipView !== null
  }

  setMarketContext(market: string, timeframe: string, symbol: string, details?: SessionInstrument): void {
    const state = this.state
    state.timeScale.setMarketContext(market, timeframe, symbol, details)
    state.typicalInterval = state.timeScale.computeTypicalInterval(state.candles)
    this.commit()
  }

  /** A hidden chart, without width or height, keeps its last geometry. */
  setSize(width: number, height: number): void {
    if (!(width > 0 && height > 0)) return
    resizeWindow(this.state, width, height)
    this.recalculate()
  }

  /**
   * Sets the width of the price axis, and returns whether it was new. The plot shrinks as it does in a narrower chart.
   */
  setPriceAxisWidth(widthPx: number): boolean {
    const { width, height, padding } = this.state.config
    if (widthPx === padding.right) return false
    resizeWindow(this.state, width, height, widthPx)
    this.recalculate()
    return true
  }

  /** Call this after changing the padding that `getConfig` returns. */
  recalculate(): void {
    recalcPriceRange(this.state)
    this.commit()
  }

  /** A positive `dxPx` moves the bars to the right. */
  pan(dxPx: number): void {
    if (!panWindow(this.state, dxPx)) return
    if (this.state.yAxisMode === 'auto') startTracking(this.state)
    else recalcPriceRange(this.state)
    this.commit()
  }

  /** A step widens the candles by 5 %, around `anchorX` or else the right edge. */
  zoom(steps: number, anchorX?: number): void {
    if (!zoomWindow(this.state, steps, anchorX)) return
    startTracking(this.state)
    this.commit()
  }

  setZoomGesture(isRunning: boolean): void {
    this.state.zoomGesture = isRunning
  }

  isZoomGesture(): boolean {
    return this.state.zoomGesture
  }

  /** While set, each zoom eases the price range; `finishZoomGesture` completes the move. */
  setSmoothZoomPrice(isSmooth: boolean): void {
    this.state.smoothZoomPrice = isSmooth
  }

  finishZoomGesture(): void {
    const state = this.state
    const wasEasing = state.smoothZoomPrice && state.yAxisMode === 'tracking'
    state.zoomGesture = state.smoothZoomPrice = false
    if (!wasEasing || !this.hasBars) return
    startTracking(state)
    this.commit()
  }

  /** Goes back to the default width, the latest bars and an automatic price range, even from a frozen replay view. */
  resetView(): void {
    this.state.replayClipView = null
    this.resetZoom()
  }

  resetZoom(): void {
    this.state.candleWidth = computeDefaultCandleWidth(this.state)
    if (this.hasBars) this.scrollToLatest()
    else this.resetPriceScale()
  }

  scrollToLatest(): void {
    this.state.centerLockWhilePanning = true
    this.jump(placeLatestWindow)
  }

  scrollToEarliest(): void {
    this.jump(placeEarliestWindow)
  }

  /** Shows the slots from `start` to `end`, and fits the candle width to them. */
  setRange(start: number, end: number): void {
    this.jump((state) => {
      placeRange(state, start, end)
      fitWidthToWindow(state)
    })
  }

  /** `keepYAxisMode` is for small steps, as in a replay: neither the price range nor the subpixel shift is reset. */
  setRangePreserveZoom(start: number, end: number, keepYAxisMode = false): void {
    if (!keepYAxisMode) return this.jump((state) => placeRange(state, start, end))
    if (!this.hasBars) return
    const { subpixelShift } = this.state
    placeRange(this.state, start, end)
    this.state.subpixelShift = subpixelShift
    this.recalculate()
  }

  /** Returns false when too few bars lie left of the edge to fill the plot; the view then starts at the first bar. */
  setRightEdgeWithCandleWidth(rightIndex: number, candleWidth: number): boolean {
    let fits = false
    this.jump((state) => (fits = placeRightEdge(state, rightIndex, candleWidth)))
    return fits
  }

  /** Pulls a window without any bar back into the data; returns whether it moved. */
  restoreVisibleRange(): boolean {
    const moved = restoreVisibleRange(this.state)
    if (moved) this.recalculate()
    return moved
  }

  isAtLeftEdge(thresholdBars: number): boolean {
    return this.hasBars && this.state.startIndex <= thresholdBars
  }

  recordPanVelocity(dxPx: number): void {
    this.state.inertia.recordPanVelocity(dxPx)
  }

  /** Coasts if the last moves were fast enough. `onFrame` runs after every step, and once more at the end. */
  startInertia(onFrame: () => void): void {
    this.state.inertia.startInertia((dxPx) => this.pan(dxPx), onFrame)
  }

  stopInertia(): void {
    this.state.inertia.stopInertia()
  }

  isInertiaActive(): boolean {
    return this.state.inertia.isInertiaActive()
  }

  /**
   * Call this at the end of a drag or of its coast. Nothing moves; the next drag starts without this one's leftover
   * pixels.
   */
  finishPanning(): void {
    this.state.inertia.resetPanAccumulator()
  }

  /** Zooms the price range, which switches the automatic range off. A positive `dyPx` widens it. */
  zoomPrice(dyPx: number): void {
    if (!this.hasBars) return
    zoomPriceRange(this.state, dyPx)
    this.commit()
  }

  /** Moves the bars down by `dyPx`, which switches the automatic range off. */
  panVertical(dyPx: number): void {
    if (!this.hasBars) return
    panPriceRange(this.state, dyPx)
    this.commit()
  }

  getAutoScale(): boolean {
    return this.state.yAxisMode !== 'manual'
  }

  setAutoScale(isAuto: boolean): void {
    this.state.yAxisMode = isAuto ? 'auto' : 'manual'
    if (isAuto) this.state.replayClipView = null
    this.recalculate()
  }

  resetPriceScale(): void {
    this.setAutoScale(true)
  }

  setScaleType(scaleType: ScaleType): void {
    // A range set by hand survives, unless the new scale cannot show it.
    if (scaleType === 'log' && this.state.minPrice <= 0) this.state.yAxisMode = 'auto'
    this.changeScale('scaleType', scaleType)
  }

  setInvertScale(invertScale: boolean): void {
    this.changeScale('invertScale', invertScale)
  }

  setVerticalScale(verticalScale: number): void {
    this.changeScale('verticalScale', clampVerticalScale(verticalScale))
  }

  /** Sets how many px at the top of the plot the automatic range keeps free for a legend. */
  setAutoScaleTopInset(insetPx: number): void {
    this.changeScale('autoScaleTopInset', insetPx)
  }

  /** Sets how many px labels take at the plot's right edge. A view of the latest bar moves it clear of them. */
  setRightLabelWidth(widthPx: number): void {
    if (widthPx === this.state.rightLabelWidth) return
    changeRightLabelWidth(this.state, widthPx)
    this.recalculate()
  }

  setSupplementalPriceSources(sources: readonly PriceSource[]): void {
    this.setPriceSources('supplemental', sources)
  }

  setScriptPriceSources(sources: readonly PriceSource[]): void {
    this.setPriceSources('script', sources)
  }

  setChartPriceSources(sources: readonly PriceSource[]): void {
    this.setPriceSources('chart', sources)
  }

  setComparePriceSources(sources: readonly PriceSource[]): void {
    this.setPriceSources('compare', sources)
  }

  /** Leaves the comparisons out of the price range until they are set again, which is no reason to fit it anew. */
  withholdComparePriceSources(): void {
    if (this.state.priceSources.set('compare', [])) this.recalculate()
  }

  /** Says whether indicators, scripts and comparisons are drawn, and so may widen the automatic price range. */
  setOverlaysDrawn(areDrawn: boolean): void {
    if (!this.state.priceSources.setOverlaysDrawn(areDrawn)) return
    if (this.getAutoScale()) this.resetPriceScale()
    else this.recalculate()
  }

  getConfig(): ViewportConfig {
    return this.state.config
  }

  getChartWidth(): number {
    return plotWidth(this.state.config)
  }

  getChartHeight(): number {
    return plotHeight(this.state.config)
  }

  getAllCandles(): ChartBars {
    return this.state.candles
  }

  getVisibleRange(): VisibleRange {
    const { candles, startIndex, endIndex, clipIndex } = this.state
    return getVisibleRange(candles, startIndex, endIndex, clipIndex)
  }

  getVisibleCandles(): readonly Candle[] {
    return this.cache.getVisibleCandles()
  }

  getRange(): ViewportRange {
    return this.cache.getRange(shownRange(this.state))
  }

  getStartIndex(): number {
    return this.state.startIndex
  }

  getEndIndex(): number {
    return this.state.endIndex
  }

  getClipIndex(): number {
    return this.state.clipIndex
  }

  /** Returns how many slots fit in the plot. */
  getVisibleCandleCount(): number {
    return visibleCandleCount(this.state)
  }

  /** Returns the empty slots right of the latest bar in a fresh view. */
  getRightOffsetBars(): number {
    return defaultRightOffsetBars(this.state)
  }

  getCandleWidth(): number {
    return this.state.candleWidth
  }

  getCandleSpacing(): number {
    return candleSpacing(this.state.candleWidth)
  }

  /** Returns the width that counts as 100 %: that of a fresh view. */
  getZoomBaseCandleWidth(): number {
    return computeDefaultCandleWidth(this.state)
  }

  getScaleType(): ScaleType {
    return this.state.scaleType
  }

  getInvertScale(): boolean {
    return this.state.invertScale
  }

  getPercentBasePrice(): number | null {
    return getPercentBasePrice(this.state.candles, this.state.startIndex)
  }

  priceToY(price: number): number {
    return priceToY(this.transform, price)
  }

  yToPrice(y: number): number {
    return yToPrice(this.transform, y)
  }

  indexToX(index: number): number {
    return indexToX(this.transform, index)
  }

  xToIndex(x: number): number {
    return xToIndex(this.transform, x)
  }

  getCandleCoords(candle: Candle, index: number): CandleCoords {
    return getCandleCoords(this.transform, candle, index)
  }

  indexToTime(index: number): number {
    const { timeScale, candles, typicalInterval } = this.state
    return timeScale.indexToTime(index, candles, typicalInterval)
  }

  timeToIndex(time: number): number {
    const { timeScale, candles, typicalInterval } = this.state
    return timeScale.timeToIndex(time, candles, typicalInterval)
  }

  getTimeParts(time: number, zone?: string): TimeParts {
    return this.state.timeScale.getTimeParts(time, zone)
  }

  getMarketTimezone(): string {
    return this.state.timeScale.getMarketTimezone()
  }

  getVersion(): number {
    return this.version
  }

  getDataVersion(): number {
    return this.state.candles.version
  }

  toSnapshot(): ViewportSnapshot {
    const { candles, startIndex, endIndex, candleWidth, scaleType, clipIndex, typicalInterval, timeScale } = this.state
    return {
      ...this.transform,
      candles,
      startIndex,
      endIndex,
      candleWidth,
      scaleType,
      autoScale: this.getAutoScale(),
      clipIndex,
      version: this.version,
      dataVersion: candles.version,
      typicalInterval,
      calendarBarModel: timeScale.getCalendarBarModel(candles, typicalInterval),
      marketTimeZone: timeScale.getMarketTimezone(),
    }
  }

  private get hasBars(): boolean {
    return this.state.candles.length > 0
  }

  /** Goes to another place in the bars, with a price range that fits it. */
  private jump(place: (state: ViewportState) => void): void {
    if (!this.hasBars) return
    place(this.state)
    this.state.inertia.resetPanAccumulator()
    this.state.yAxisMode = 'auto'
    this.recalculate()
  }

  /** Changes a setting of the scale. A tracked range would take many steps to adapt, so it is reset. */
  private changeScale<Key extends 'scaleType' | 'invertScale' | 'verticalScale' | 'autoScaleTopInset'>(
    key: Key,
    value: ViewportState[Key],
  ): void {
    const state = this.state
    if (state[key] === value) return
    state[key] = value
    if (state.yAxisMode === 'tracking') state.yAxisMode = 'auto'
    this.recalculate()
  }

  private setPriceSources(kind: PriceSourceKind, sources: readonly PriceSource[]): void {
    const { state } = this
    const isFewer = sources.length < state.priceSources.countOf(kind)
    if (!state.priceSources.set(kind, sources)) return
    // After a pan the range narrows only slowly, and would stay as wide as the line that has just gone.
    if (isFewer && state.yAxisMode === 'tracking') state.yAxisMode = 'auto'
    this.recalculate()
  }

  /** This is the only place where the transform changes, so no cache keyed by the version can miss a change. */
  private commit(): void {
    this.transform = computeTransformCoefficients(this.state)
    this.version++
  }
}
