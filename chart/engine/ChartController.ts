import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { ResonanceBarVote } from '#packages/core/analysis/resonance.ts'
import type { ChartType, GridIntervalMode, ScaleType } from '#packages/core/chart/ChartSettings.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { ChartContext } from './assembly/ChartContext.ts'
import {
  changeSettings,
  changeView,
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
import { prepareDerivedDisplay } from './series/derived/derivedAxis.ts'
import type { PointFigureConfig } from './series/point-figure/PointFigureConfig.ts'
import { LegendSnapshotBuilder } from './snapshot/LegendSnapshotBuilder.ts'
import { ScreenshotComposer } from './snapshot/ScreenshotComposer.ts'
import type { ChartViewport } from './viewport/ChartViewport.ts'

type Operation = (...args: never[]) => unknown

type OperationName<Part> = { [Name in keyof Part]: Part[Name] extends Operation ? Name : never }[keyof Part]

type Forwarded<Method, Missing> = Method extends (...args: infer Args) => infer Result
  ? (...args: Args) => Result | Missing
  : never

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

  readonly setCandles = this.#data('setCandles')
  readonly appendCandle = this.#data('appendCandle')
  readonly updateLatestCandles = this.#data('updateLatestCandles')
  readonly prependCandles = this.#data('prependCandles')
  readonly flushDeferredHistoryRecalc = this.#data('flushDeferredHistoryRecalc')
  readonly setLatestQuotePrice = this.#data('setLatestQuotePrice')
  readonly setSymbol = this.#data('setSymbol')
  readonly setTimeframe = this.#data('setTimeframe')
  readonly setTheme = this.#data('setTheme')
  readonly setComparisonSeries = this.#data('setComparisonSeries')
  readonly hasComparisonSeries = this.#data('hasComparisonSeries')

  readonly navigate = this.#navigation('navigate')
  readonly zoomByDelta = this.#navigation('zoomByDelta')
  readonly syncZoomPercent = this.#navigation('notifyZoom')
  readonly resetView = this.#navigation('resetView')
  readonly scrollToIndex = this.#navigation('scrollToIndex')
  readonly placeReplayCursor = this.#navigation('placeReplayCursor')
  readonly setExternalRangeByTime = this.#navigation('setExternalRangeByTime')
  readonly isApplyingExternalViewport = this.#navigation('isApplyingExternalViewport')
  readonly restoreRightEdgeByTime = this.#navigation('restoreRightEdgeByTime')
  readonly setExternalCrosshairByTime = this.#navigation('setExternalCrosshairByTime')
  readonly clearExternalCrosshair = this.#navigation('clearExternalCrosshair')
  readonly ensureEarlierHistory = this.#navigation('ensureEarlierHistory')
  readonly isPriceAutoScale = this.#navigation('isPriceAutoScale')
  readonly setPriceAutoScale = this.#navigation('setPriceAutoScale')
  readonly togglePriceAutoScale = this.#navigation('togglePriceAutoScale')
  readonly flashArrowAtIndex = this.#navigation('flashArrowAtIndex')
  readonly setPatternArrowMarker = this.#navigation('setPatternArrowMarker')
  readonly setPatternGuideLabel = this.#navigation('setPatternGuideLabel')
  readonly setPatternCircleHighlight = this.#navigation('setPatternCircleHighlight')
  readonly startPatternHighlightAnim = this.#navigation('startPatternHighlightAnim')
  readonly clearPatternEnhancements = this.#navigation('clearPatternEnhancements')

  readonly beginRangeSelection = this.#range('begin')
  readonly cancelRangeSelection = this.#range('cancel')
  readonly clearRangeSelectionHighlightIfOwned = this.#range('clearHighlightIfOwned')
  readonly restoreRangeSelectionHighlightIfAvailable = this.#range('restoreHighlightIfAvailable')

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

  readonly setRenkoOptions = this.#seriesOption('setRenkoOptions')
  readonly setRangeOptions = this.#seriesOption('setRangeOptions')
  readonly setKagiOptions = this.#seriesOption('setKagiOptions')
  readonly setLineBreakOptions = this.#seriesOption('setLineBreakOptions')
  readonly setBaselineOptions = this.#seriesOption('setBaselineOptions')

  readonly setAllIndicators = this.#indicators('setAllIndicators')
  readonly setShowVolumeProfile = this.#indicators('setShowVolumeProfile')
  readonly setVolumeProfileParams = this.#indicators('setVolumeProfileParams')

  readonly setAdvancedIndicatorCandles = this.#analyses('setAdvancedIndicatorCandles')
  readonly setSMC = this.#analyses('setSMC')
  readonly setMainForce = this.#analyses('setMainForce')
  readonly setChanLun = this.#analyses('setChanLun')
  readonly setDowTheory = this.#analyses('setDowTheory')
  readonly updateDowTheoryParams = this.#analyses('updateDowTheoryParams')
  readonly setDowLegendPosition = this.#setting('dowLegendPosition')
  readonly setResonanceLampBox = this.#setting('resonanceLampBox')
  readonly setDowTheoryReferenceIndex = this.#analyses('setDowTheoryReferenceIndex')
  readonly getSMCResult = this.#analyses('getSMCResult')
  readonly getMainForceResult = this.#analyses('getMainForceResult')
  readonly getShowMainForce = this.#analyses('getShowMainForce')
  readonly getChanLunResult = this.#analyses('getChanLunResult')
  readonly getChanLunParams = this.#analyses('getChanLunParams')
  readonly getDowTheoryResult = this.#analyses('getDowTheoryResult')

  readonly setAllScriptResults = this.#scripts('setAllScriptResults')
  readonly setScriptResultsHidden = this.#scripts('setScriptResultsHidden')
  readonly setBacktestExecutionArtifacts = this.#scripts('setBacktestExecutionArtifacts')
  readonly setScriptSignalShapesVisible = this.#scripts('setScriptSignalShapesVisible')
  readonly setScriptTables = this.#scripts('setScriptTables')
  readonly clearScriptResults = this.#scripts('clearScriptResults')
  readonly clearScriptSubPanel = this.#scripts('clearScriptSubPanel')
  readonly getHasScriptResults = this.#scripts('getHasScriptResults')

  readonly setAnalysisAnnotations = this.#marks('setAnalysisAnnotations')
  readonly setAgentIndicatorNotes = this.#marks('setAgentIndicatorNotes')
  readonly setPatternAnnotations = this.#marks('setPatternAnnotations')
  readonly setWyckoffAnnotations = this.#marks('setWyckoffAnnotations')
  readonly setOnDivergenceLabelClick = this.#marks('setOnDivergenceLabelClick')
  readonly setOnPatternLabelClick = this.#marks('setOnPatternLabelClick')
  readonly setOnWyckoffLabelClick = this.#marks('setOnWyckoffLabelClick')

  readonly getIndicatorLegendSnapshot = this.#legend('getSnapshot')
  readonly getCanvasElements = this.#picture('getCanvasElements')
  readonly captureScreenshot = this.#picture('captureScreenshot')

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

  markNoMoreHistory(): void {
    this.#context._noMoreHistory = true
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

  getShowGapMarks(): boolean {
    return this.#context.showGapMarks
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

  #seriesOption<Name extends Extract<keyof CandlestickRenderer, `set${string}Options`>>(name: Name) {
    return (options: Parameters<CandlestickRenderer[Name]>[0]): void => {
      if (this.#context.renderers.candlestickRenderer[name](options as never)) this.#context.redraw()
    }
  }
}

/**
 * Lets a front class offer a part's operation in one line, with the part's own signature. When the part is missing,
 * the operation calls `onMissing` with its name and returns undefined.
 */
function forwardTo<Part extends object | undefined>(getPart: () => Part, onMissing?: (name: string) => void) {
  return <Name extends OperationName<NonNullable<Part>> & string>(name: Name) =>
    ((...args: never[]) => {
      const part = getPart() as Record<Name, Operation> | undefined
      return part ? part[name](...args) : onMissing?.(name)
    }) as unknown as Forwarded<NonNullable<Part>[Name], Extract<Part, undefined>>
}
