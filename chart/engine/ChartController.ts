import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { ResonanceBarVote } from '#packages/core/analysis/resonance.ts'
import type { ChartSettings, ChartType, GridIntervalMode, ScaleType } from '#packages/core/chart/ChartSettings.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { ChartContext } from './assembly/ChartContext.ts'
import {
  changeSettings,
  changeView,
  setDisplaySettings,
  setDivergenceAnnotations,
  setLegendContext,
  setReplayMode,
  setResonanceMarks,
} from './assembly/settings.ts'
import type { ChartCallbacks, ChartControllerOptions, OptionalPartName } from './ChartControllerOptions.ts'
import type { ChartState } from './context/ChartState.ts'
import { guardCallbacks } from './context/guardCallbacks.ts'
import type { LegendContext } from './context/records.ts'
import { indexDailyBasics, type DailyBasicRow } from './crosshair/dailyBasic.ts'
import type { RenderLayer } from './frames/FrameScheduler.ts'
import type { SubPanelHeightRatios } from './frames/layout/SubPanel.ts'
import { forgetTextWidths } from './frames/measureTextCached.ts'
import type { DrawingsPart } from './parts.ts'
import type { CandlestickRenderer } from './series/CandlestickRenderer.ts'
import { barAt, prepareDerivedDisplay, shownBarsOf, slotOfBar } from './series/derived/derivedAxis.ts'
import type { ElementSlot } from './series/derived/DerivedDisplayCache.ts'
import type { PointFigureConfig } from './series/point-figure/PointFigureConfig.ts'
import { LegendSnapshotBuilder } from './snapshot/LegendSnapshotBuilder.ts'
import { ScreenshotComposer } from './snapshot/ScreenshotComposer.ts'
import type { ChartViewport } from './viewport/ChartViewport.ts'
import type { VisibleRange } from './viewport/ReadonlyViewport.ts'

interface RenderDiagnostics {
  chartType: ChartType
  renderedBrickCount: number
  /** True when a renko chart has bars, but their moves are too small to make a brick. */
  renderFallback: boolean
  workerMode: boolean
}

/**
 * The public interface of one chart. The host passes in bars, quotes, settings and results, and is notified through the
 * callbacks in its options. Changes take effect at once and are drawn in the next animation frame. Most methods only
 * forward to a part of the `ChartContext`, where they are implemented and documented.
 */
export class ChartController extends Owner {
  readonly #context: ChartContext
  readonly #data = forwardTo(() => this.#context.dataManager)
  readonly #navigation = forwardTo(() => this.#context.interaction)
  readonly #range = forwardTo(() => this.#context.rangeSelect)
  readonly #indicators = this.#optionalPart('indicatorManager')
  readonly #analyses = this.#optionalPart('analyses')
  readonly #scripts = this.#optionalPart('scripts')
  readonly #marks = this.#optionalPart('marks')
  readonly #legend = forwardTo(() => new LegendSnapshotBuilder(this.#context))
  readonly #picture = forwardTo(() => new ScreenshotComposer(this.#context))

  // oxlint-disable typescript/unbound-method -- `forwardTo` calls each method on its part.
  readonly setCandles = this.#data((part) => part.setCandles)
  readonly appendCandle = this.#data((part) => part.appendCandle)
  readonly updateLatestCandles = this.#data((part) => part.updateLatestCandles)
  readonly prependCandles = this.#data((part) => part.prependCandles)
  readonly flushDeferredHistoryRecalc = this.#data((part) => part.flushDeferredHistoryRecalc)
  readonly setLatestQuotePrice = this.#data((part) => part.setLatestQuotePrice)
  readonly setSymbol = this.#data((part) => part.setSymbol)
  readonly setTimeframe = this.#data((part) => part.setTimeframe)
  readonly setTheme = this.#data((part) => part.setTheme)
  readonly setComparisonSeries = this.#data((part) => part.setComparisonSeries)
  readonly hasComparisonSeries = this.#data((part) => part.hasComparisonSeries)

  readonly navigate = this.#navigation((part) => part.navigate)
  readonly zoomByDelta = this.#navigation((part) => part.zoomByDelta)
  readonly syncZoomPercent = this.#navigation((part) => part.notifyZoom)
  readonly resetView = this.#navigation((part) => part.resetView)
  readonly scrollToIndex = this.#navigation((part) => part.scrollToIndex)
  readonly placeReplayCursor = this.#navigation((part) => part.placeReplayCursor)
  readonly setExternalRangeByTime = this.#navigation((part) => part.setExternalRangeByTime)
  readonly isApplyingExternalViewport = this.#navigation((part) => part.isApplyingExternalViewport)
  readonly restoreRightEdgeByTime = this.#navigation((part) => part.restoreRightEdgeByTime)
  readonly barDateAt = this.#navigation((part) => part.barDateAt)
  readonly setExternalCrosshairByTime = this.#navigation((part) => part.setExternalCrosshairByTime)
  readonly clearExternalCrosshair = this.#navigation((part) => part.clearExternalCrosshair)
  readonly ensureEarlierHistory = this.#navigation((part) => part.ensureEarlierHistory)
  readonly isPriceAutoScale = this.#navigation((part) => part.isPriceAutoScale)
  readonly setPriceAutoScale = this.#navigation((part) => part.setPriceAutoScale)
  readonly resetPriceScale = this.#navigation((part) => part.resetPriceScale)
  readonly togglePriceAutoScale = this.#navigation((part) => part.togglePriceAutoScale)
  readonly flashArrowAtIndex = this.#navigation((part) => part.flashArrowAtIndex)
  readonly setPatternArrowMarker = this.#navigation((part) => part.setPatternArrowMarker)
  readonly setPatternGuideLabel = this.#navigation((part) => part.setPatternGuideLabel)
  readonly setPatternCircleHighlight = this.#navigation((part) => part.setPatternCircleHighlight)
  readonly startPatternHighlightAnim = this.#navigation((part) => part.startPatternHighlightAnim)
  readonly clearPatternEnhancements = this.#navigation((part) => part.clearPatternEnhancements)

  readonly beginRangeSelection = this.#range((part) => part.begin)
  readonly cancelRangeSelection = this.#range((part) => part.cancel)
  readonly clearRangeSelectionHighlightIfOwned = this.#range((part) => part.clearHighlightIfOwned)
  readonly restoreRangeSelectionHighlightIfAvailable = this.#range((part) => part.restoreHighlightIfAvailable)

  readonly setChartType = this.#setting('chartType')
  readonly setShowGrid = this.#setting('showGrid')
  readonly setShowLabels = this.#setting('showLabels')
  readonly setShowVolume = this.#setting('showVolume')
  readonly setVolumeMaPeriod = this.#setting('volumeMaPeriod')
  readonly setShowCrosshair = this.#setting('showCrosshair')
  readonly setShowCrosshairInfoPanel = this.#setting('showCrosshairInfoPanel')
  readonly setShowGapMarks = this.#setting('showGapMarks')
  readonly setShowHighLowMarks = this.#setting('showHighLowMarks')
  readonly setShowCurrentPriceLine = this.#setting('showCurrentPriceLine')
  readonly setPriceLineFollowsView = this.#setting('priceLineFollowsView')
  readonly setHideBarCountdown = this.#setting('hideBarCountdown')
  readonly setSupportResistanceLines = this.#setting('supportResistanceLines')
  readonly setTrainingBlindState = this.#setting('trainingBlind')
  readonly setSubPanelTitlesInDom = this.#setting('subPanelTitlesInDom')
  readonly setLegendRightInset = this.#setting('legendRightInset')
  readonly setPatternHighlightRange = this.#setting('patternHighlightRange')

  readonly setRenkoOptions = this.#seriesOption((renderer) => renderer.setRenkoOptions)
  readonly setRangeOptions = this.#seriesOption((renderer) => renderer.setRangeOptions)
  readonly setKagiOptions = this.#seriesOption((renderer) => renderer.setKagiOptions)
  readonly setLineBreakOptions = this.#seriesOption((renderer) => renderer.setLineBreakOptions)
  readonly setBaselineOptions = this.#seriesOption((renderer) => renderer.setBaselineOptions)

  readonly setAllIndicators = this.#indicators((part) => part.setAllIndicators)
  readonly setShowVolumeProfile = this.#indicators((part) => part.setShowVolumeProfile)
  readonly setVolumeProfileParams = this.#indicators((part) => part.setVolumeProfileParams)

  readonly setAdvancedIndicatorCandles = this.#analyses((part) => part.setAdvancedIndicatorCandles)
  readonly setSMC = this.#analyses((part) => part.setSMC)
  readonly setMainForce = this.#analyses((part) => part.setMainForce)
  readonly setChanLun = this.#analyses((part) => part.setChanLun)
  readonly setDowTheory = this.#analyses((part) => part.setDowTheory)
  readonly updateDowTheoryParams = this.#analyses((part) => part.updateDowTheoryParams)
  readonly setDowLegendPosition = this.#setting('dowLegendPosition')
  readonly setSignalExplained = this.#setting('isSignalExplained')
  readonly setResonanceLampBox = this.#setting('resonanceLampBox')
  readonly setDowTheoryReferenceIndex = this.#analyses((part) => part.setDowTheoryReferenceIndex)
  readonly getSMCResult = this.#analyses((part) => part.getSMCResult)
  readonly getMainForceResult = this.#analyses((part) => part.getMainForceResult)
  readonly getShowMainForce = this.#analyses((part) => part.getShowMainForce)
  readonly getChanLunResult = this.#analyses((part) => part.getChanLunResult)
  readonly getChanLunParams = this.#analyses((part) => part.getChanLunParams)
  readonly getDowTheoryResult = this.#analyses((part) => part.getDowTheoryResult)

  readonly setAllScriptResults = this.#scripts((part) => part.setAllScriptResults)
  readonly setScriptResultsHidden = this.#scripts((part) => part.setScriptResultsHidden)
  readonly setBacktestExecutionArtifacts = this.#scripts((part) => part.setBacktestExecutionArtifacts)
  readonly setScriptSignalShapesVisible = this.#scripts((part) => part.setScriptSignalShapesVisible)
  readonly setScriptTables = this.#scripts((part) => part.setScriptTables)
  readonly clearScriptResults = this.#scripts((part) => part.clearScriptResults)
  readonly clearScriptSubPanel = this.#scripts((part) => part.clearScriptSubPanel)
  readonly getHasScriptResults = this.#scripts((part) => part.getHasScriptResults)

  readonly setAnalysisAnnotations = this.#marks((part) => part.setAnalysisAnnotations)
  readonly setAgentIndicatorNotes = this.#marks((part) => part.setAgentIndicatorNotes)
  readonly setPatternAnnotations = this.#marks((part) => part.setPatternAnnotations)
  readonly setWyckoffAnnotations = this.#marks((part) => part.setWyckoffAnnotations)
  readonly setOnDivergenceLabelClick = this.#marks((part) => part.setOnDivergenceLabelClick)
  readonly setOnPatternLabelClick = this.#marks((part) => part.setOnPatternLabelClick)
  readonly setOnWyckoffLabelClick = this.#marks((part) => part.setOnWyckoffLabelClick)

  readonly getIndicatorLegendSnapshot = this.#legend((part) => part.getSnapshot)
  readonly getCanvasElements = this.#picture((part) => part.getCanvasElements)
  readonly captureScreenshot = this.#picture((part) => part.captureScreenshot)
  // oxlint-enable typescript/unbound-method

  /** Throws when a canvas gives no 2D context, and then leaves nothing behind. */
  constructor(options: ChartControllerOptions) {
    super()
    try {
      this.#context = new ChartContext(options, this)
      this.resize()
    } catch (error) {
      this.dispose()
      throw error
    }
  }

  destroy(): void {
    this.dispose()
  }

  getContext(): ChartContext {
    return this.#context
  }

  getViewport(): ChartViewport {
    return this.#context.viewport
  }

  /** Returns the index of the bar that shows at `x`, in CSS px of the canvas. Undefined where no bar stands. */
  barAt(x: number): number | undefined {
    return barAt(this.#placed(), x)
  }

  /** Returns where a bar stands on the canvas, on every chart type. It may be outside the plot. */
  slotOfBar(index: number): ElementSlot {
    return slotOfBar(this.#placed(), index)
  }

  /** Returns the bars on the screen. On a Renko chart these are many more than the viewport's. */
  shownBars(): VisibleRange {
    return shownBarsOf(this.#placed())
  }

  getDrawingManager(): DrawingsPart | undefined {
    return this.#context.drawingManager
  }

  render(layer: RenderLayer = 'all'): void {
    this.#context.render(layer)
  }

  /** Redraws everything after a change that the chart cannot see, such as a font that has finished loading. */
  forceRedraw(): void {
    forgetTextWidths()
    this.#context.drawingLayer.invalidate()
    this.#context.redraw()
  }

  /** Calls the listener in each frame that draws the bars. A still chart draws none. */
  onFramePainted(listener: () => void): Release {
    return this.#context.renderPipeline.framePainted.add(listener)
  }

  /** A paused chart takes in its bars and draws nothing. */
  setPaused(isPaused: boolean): void {
    this.#context.renderPipeline.setPaused(isPaused)
  }

  /** Resizes the chart now. Without this call it follows its container one frame later. */
  resize(): void {
    this.#context.resize()
  }

  getRenderDiagnostics(): RenderDiagnostics {
    const { chartType, viewport, renderers, useWorker } = this.#context
    const showsBricks = chartType === 'renko' && viewport.getAllCandles().length > 0
    if (showsBricks) prepareDerivedDisplay(this.#context)
    const renderedBrickCount = showsBricks ? renderers.candlestickRenderer.getRenkoDisplayBricks().length : 0
    return {
      chartType,
      renderedBrickCount,
      renderFallback: showsBricks && renderedBrickCount === 0,
      workerMode: useWorker,
    }
  }

  getTimeframe(): string {
    return this.#context.currentTimeframe
  }

  /** Drawings that count bars wait for this where one of their anchors lies before the first bar. */
  markNoMoreHistory(): void {
    if (this.#context._noMoreHistory) return
    this.#context._noMoreHistory = true
    this.#context.drawingLayer.recompute()
  }

  resetNoMoreHistory(): void {
    this.#context._noMoreHistory = false
  }

  hasNoMoreHistory(): boolean {
    return this.#context._noMoreHistory
  }

  /**
   * Call this when a request for earlier bars has finished, so that reaching the oldest bar can trigger the next one.
   */
  resetLoadMore(): void {
    this.#context._loadMoreRequested = false
  }

  isUserDragging(): boolean {
    const { isDragging, isPriceAxisDragging, isTimeAxisDragging } = this.#context
    return isDragging || isPriceAxisDragging || isTimeAxisDragging
  }

  /** Returns CSS px that the price axis takes at the right, and panels and time axis at the bottom. */
  getMainPaneInsets(): { right: number; bottom: number } {
    const { right, bottom } = this.getViewport().getConfig().padding
    return { right, bottom }
  }

  /** A setting of the workspace that `ChartState` has a field for needs no setter of its own. */
  setDisplaySettings(settings: ChartSettings): void {
    setDisplaySettings(this.#context, settings)
  }

  setGridInterval(gridIntervalMode: GridIntervalMode, gridIntervalCandles: number): void {
    changeSettings(this.#context, { gridIntervalMode, gridIntervalCandles })
  }

  setPointFigureConfig(config: Partial<PointFigureConfig>): void {
    if (this.#context.renderers.pointFigureRenderer.setConfig(config)) this.#context.redraw()
  }

  setScaleType(scaleType: ScaleType): void {
    changeView(this.#context, (viewport) => viewport.setScaleType(scaleType))
  }

  setInvertScale(invert: boolean): void {
    changeView(this.#context, (viewport) => viewport.setInvertScale(invert))
  }

  setVerticalScale(scale: number): void {
    changeView(this.#context, (viewport) => viewport.setVerticalScale(scale))
  }

  /**
   * Sets the height of a page element that covers the chart's top. The automatic price range keeps the bars below it.
   */
  setLegendTopInset(legendTopInset: number): void {
    changeView(this.#context, (viewport) => viewport.setAutoScaleTopInset(legendTopInset))
    changeSettings(this.#context, { legendTopInset })
  }

  setLegendContext(legendContext: Partial<LegendContext> | null): void {
    setLegendContext(this.#context, legendContext)
  }

  /** Sets the daily turnover rates and volume ratios for the crosshair's panel. Null removes them. */
  setDailyBasicSeries(rows: readonly DailyBasicRow[] | null): void {
    this.#context.dailyBasicIndex = indexDailyBasics(rows)
    this.render('overlay')
  }

  isReplayMode(): boolean {
    return this.#context.isReplay
  }

  setReplayMode(isReplay: boolean): void {
    setReplayMode(this.#context, isReplay)
  }

  /**
   * Sets the last bar that replay shows, or −1 for all. While the user is `selecting` the start, the other bars stay
   * where they are.
   */
  setReplayClipIndex(index: number, selecting = false): void {
    this.getViewport().setClipIndex(index, selecting)
    this.#context.redraw()
  }

  setResonanceMarks(bars: readonly ResonanceBarVote[], enabled: boolean, threshold?: number): void {
    setResonanceMarks(this.#context, bars, enabled, threshold)
  }

  setDivergenceAnnotations(records: readonly DivergenceRecord[], enabled: boolean, idleAlpha?: number): void {
    setDivergenceAnnotations(this.#context, records, enabled, idleAlpha)
  }

  setDrawingDefaultTimeframeScope(scope: 'all' | 'current'): void {
    this.getDrawingManager()?.setDefaultTimeframeScope(scope)
  }

  /** While `peek` is true, drawings that are hidden on this timeframe are shown. */
  setDrawingPeekHiddenOnTimeframe(peek: boolean): void {
    this.getDrawingManager()?.setPeekHiddenOnTimeframe(peek)
    this.#context.drawingLayer.syncDrawingLayer(true)
  }

  expandPanel(type: string): void {
    if (this.#context.collapsedPanels.has(type)) this.#context.renderPipeline.togglePanelCollapse(type)
  }

  setSubPanelHeightRatios(ratios: Readonly<SubPanelHeightRatios>, { skipRender = false } = {}): void {
    this.#context.subPanelHeightRatios = { ...ratios }
    this.#context.renderPipeline.updateLayout()
    if (!skipRender) this.render()
  }

  setOnSubPanelHeightCommit(onSubPanelHeightCommit: ChartCallbacks['onSubPanelHeightCommit']): void {
    Object.assign(this.#context.host, guardCallbacks({ onSubPanelHeightCommit }))
  }

  setOnAnnotationClick(onAnnotationClick: ChartCallbacks['onAnnotationClick']): void {
    Object.assign(this.#context.host, guardCallbacks({ onAnnotationClick }))
  }

  setOnChanLunSignalClick(onChanLunSignalClick: ChartCallbacks['onChanLunSignalClick']): void {
    Object.assign(this.#context.host, guardCallbacks({ onChanLunSignalClick }))
  }

  getShowGapMarks(): boolean {
    return this.#context.showGapMarks
  }

  /** Brings the places of a derived type's elements up to date, in case the chart has changed since its last frame. */
  #placed(): ChartContext {
    prepareDerivedDisplay(this.#context)
    return this.#context
  }

  #optionalPart<Name extends OptionalPartName>(name: Name) {
    return forwardTo(
      () => this.#context[name],
      (operation) => this.#context.reportMissingPart(name, operation),
    )
  }

  #setting<Name extends keyof ChartState>(name: Name) {
    return (value: ChartState[Name]): void => changeSettings(this.#context, { [name]: value })
  }

  #seriesOption<Options>(setterOf: (renderer: CandlestickRenderer) => (options: Options) => boolean) {
    return (options: Options): void => {
      const { candlestickRenderer } = this.#context.renderers
      if (setterOf(candlestickRenderer).call(candlestickRenderer, options)) this.#context.redraw()
    }
  }
}

/** Stands in for a missing part, so that `(part) => part.setSMC` tells its method's name. */
const NAMES_IN_PLACE_OF_METHODS = new Proxy({}, { get: (_, name) => name })

/**
 * Lets a front class offer a part's operation in one line, with the part's own signature. When the part is missing,
 * the operation calls `onMissing` with its name and returns undefined.
 */
function forwardTo<Part extends object | undefined>(getPart: () => Part, onMissing?: (operation: string) => void) {
  return <Args extends unknown[], Result>(operationOf: (part: NonNullable<Part>) => (...args: Args) => Result) =>
    (...args: Args): Result | Extract<Part, undefined> => {
      const part = getPart()
      if (part) return operationOf(part).apply(part, args)
      onMissing?.(String(operationOf(NAMES_IN_PLACE_OF_METHODS as never)))
      return undefined as Extract<Part, undefined>
    }
}
