import type { AgentNotePane } from '#packages/core/analysis/agentNotes.ts'
import type { AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { ChanLunResult } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunDivergence, ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import type { DowTheoryParams } from '#packages/core/analysis/dowTheoryParams.ts'
import type { DowTheoryResult } from '#packages/core/analysis/DowTheoryResult.ts'
import type { MainForceParams, MainForceResult } from '#packages/core/analysis/MainForceResult.ts'
import type { PatternOverlay } from '#packages/core/analysis/patterns.ts'
import type { SmcParams } from '#packages/core/analysis/smcParams.ts'
import type { SmcResult } from '#packages/core/analysis/SmcResult.ts'
import type { WyckoffOverlay } from '#packages/core/analysis/wyckoff.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import type { VolumeProfileParams } from '#packages/core/indicators/VolumeProfileParams.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type {
  BacktestExecutionArtifacts,
  ScriptOutputBatch,
  ScriptTable,
} from '#packages/core/scripts/ScriptOutputBatch.ts'
import type { OverlayInput, SubIndicatorInput } from './context/records.ts'
import type { Rect, Surface } from './frames/Surface.ts'
import type { DrawingInput } from './input/drawings/DrawingInput.ts'
import type { MarksProvider } from './marks/providers/MarksProvider.ts'
import type { ReadonlyViewport } from './viewport/ReadonlyViewport.ts'

/*
 * What the engine needs of the parts that plug into it. Each is optional: a missing part draws nothing, and its
 * operations return undefined. Painters draw on the context's `ctx`, and know only the `PassContext`.
 */

interface Part {
  dispose(): void
}

/** A stretch of the price axis or the plot that labels must leave free. */
export interface VerticalSpan {
  top: number
  bottom: number
}

export interface IndicatorManagerPart extends Part {
  setAllIndicators(overlays: readonly OverlayInput[], subs: readonly SubIndicatorInput[]): void
  setShowVolumeProfile(show: boolean): void
  setVolumeProfileParams(changes: Partial<VolumeProfileParams>): void
  /** Called when the bars were replaced or older ones were prepended, so that results belong at other indices. */
  syncToBars(): void
}

export interface IndicatorPainter {
  /** Draws the overlays' bands and clouds. They go under the candles, so that the candles keep their colours. */
  renderOverlayFills(): void
  /** Draws the context's `overlayIndicators` and collects their value tags. */
  renderOverlays(): void
  flushOverlayValueTags(bounds: VerticalSpan, obstacles: readonly VerticalSpan[]): void
}

/** The part that runs the analyses: smart money, main force, ChanLun and Dow theory. */
export interface AnalysesPart extends Part {
  requestAdvancedRecalc(live?: boolean, immediate?: boolean): void
  cancelAllPending(): void
  dropResults(): void
  /** Called when older bars were prepended. Results are shifted with the bars, or dropped. */
  shiftResults(addedBars: number): void
  setAdvancedIndicatorCandles(candles: readonly Candle[] | null): void
  setSMC(show: boolean, params?: Partial<SmcParams>): void
  setMainForce(show: boolean, params?: Partial<MainForceParams>): void
  setChanLun(show: boolean, params?: Partial<ChanLunParams>): void
  setDowTheory(show: boolean, params?: Partial<DowTheoryParams>): void
  updateDowTheoryParams(params: Partial<DowTheoryParams>): void
  setDowTheoryReferenceIndex(
    candles: readonly Candle[] | null,
    symbol: string,
    options?: { unavailable?: boolean },
  ): void
  getSMCResult(): SmcResult | null
  getMainForceResult(): MainForceResult | null
  getShowMainForce(): boolean
  getChanLunResult(): ChanLunResult | null
  getChanLunParams(): Readonly<ChanLunParams>
  getDowTheoryResult(): DowTheoryResult | null
}

export interface AnalysesPainter {
  /** Draws the bands and boxes that go under the candles. */
  drawFills(): void
  drawAnalyses(): void
  /** Draws Dow theory's legend. This and the pointer methods are called on the page only, never in the worker. */
  drawLegend(): void
  /** Draws the tooltip of what lies under the pointer. */
  drawOverlay(): void
  hasTooltip(): boolean
  chanLunSignalAt(point: Point): ChanLunSignal | ChanLunDivergence | undefined
  /** Returns the legend while Dow theory shows and the plot has room for it. Both threads need its box. */
  getDowTheoryLegend(): MovableLegend | undefined
}

export interface ScriptLegendPlot {
  scriptId?: string
  id?: string
  title?: string
  values: ArrayLike<number | null>
  color: string
  /** The colour at each bar, if the script colours bars individually. */
  colors?: ArrayLike<string | null>
}

export interface ScriptsPart extends Part {
  /** Returns the plots of the price pane first, then those of the panels. */
  getLegendPlots(): readonly ScriptLegendPlot[]
  formatScriptValue(value: number): string
  syncScriptLayersAfterCandlesReplaced(): void
  syncScriptReplayMode(): void
  offsetScriptBarIndices(addedBars: number): void
  getHasScriptResults(): boolean
  setAllScriptResults(
    batch: ScriptOutputBatch,
    artifacts?: BacktestExecutionArtifacts | null,
    options?: { hidden?: boolean },
  ): void
  /** Returns false when the batch is no longer the one shown. */
  setScriptResultsHidden(batch: ScriptOutputBatch, hidden: boolean): boolean
  setBacktestExecutionArtifacts(artifacts: BacktestExecutionArtifacts | null): void
  setScriptTables(tables: readonly ScriptTable[], timeSlice?: { time: number } | null): void
  setScriptSignalShapesVisible(visible: boolean): void
  clearScriptResults(): void
  clearScriptSubPanel(id: string): void
}

export interface ScriptPainter {
  drawScriptBgcolors(): void
  drawPlots(): void
  /**
   * Draws all outputs of one script panel on a shared scale, then its backgrounds, fills and levels. The surface is
   * already clipped.
   */
  drawSubPanel(panelKey: string, plot: Rect): void
  drawDrawings(): void
  /** Draws the tooltip of the label under the pointer. */
  drawOverlay(): void
}

/** The part that holds annotations, notes and marks at bars. */
export interface MarksPart extends Part {
  /** Adds providers, skipping those whose id is already registered. */
  registerProviders(providers: readonly MarksProvider[]): void
  setAnalysisAnnotations(annotations: readonly AnalysisAnnotation[]): void
  setAgentIndicatorNotes(notes: readonly AgentNotePane[]): void
  setPatternAnnotations(overlay: PatternOverlay | null, enabled: boolean): void
  setWyckoffAnnotations(overlay: WyckoffOverlay | null, enabled: boolean): void
  setOnDivergenceLabelClick(callback: ((indicatorType: string) => void) | null): void
  setOnPatternLabelClick(callback: ((id: string) => void) | null): void
  setOnWyckoffLabelClick(callback: ((structureId: string) => void) | null): void
}

export interface HighLowPainter {
  drawHighLowMarks(plotBottom: number): void
  /** Whether the highest or lowest price in view has changed. */
  needsFullRedraw(): boolean
}

/** The painter of the marks. It runs on the page only, because it records hit areas for the pointer. */
export interface MarksPainter {
  /** Whether no layer has anything to draw or to query. */
  isIdle(): boolean
  needsFullRedraw(): boolean
  /** Forgets the hit areas and label places of the last frame. */
  beginFrame(): void
  drawAnalysisAnnotations(): void
  /**
   * Draws the providers' marks, resonance, divergences, chart patterns, Wyckoff and gaps, and then all their labels.
   */
  drawPlotMarks(): void
  drawTimeAxisMarks(): void
  /** Draws the divergences in the panels, and the agent's notes. */
  drawPanelMarks(): void
  /** Whether the pointer is on the label of a provider's mark that explains itself. `drawTooltip` shows what it says. */
  hasTooltip(): boolean
  drawTooltip(): void
  drawAnnotationTooltip(): void
}

export interface DrawingsPart extends Part, DrawingInput {
  /** Whether a drawing is being dragged or created. */
  isEditing(): boolean
  hasCandleDependentDrawings(): boolean
  hasAxisPriceLabels(): boolean
  /** Returns whether the setting changed. */
  setDerivedAxisHidden(hidden: boolean): boolean
  setReplayMode(isReplay: boolean): void
  setDefaultTimeframeScope(scope: ChartSettings['drawingDefaultTimeframeScope']): void
  setPeekHiddenOnTimeframe(peek: boolean): void
  syncPixelCoordinates(viewport: ReadonlyViewport, options: { skipHeavy: boolean }): void
  hasAnythingToPaint(): boolean
  render(surface: Surface): void
}

/** The page's side of a worker that has taken over the main canvas. */
export interface RenderWorkerPart extends Part {
  /** Called once in each frame of the page. It posts what has changed, the size included, and clears the dirty tracker. */
  render(): void
  /** Resolves with the main canvas as it looks once all that was posted has been drawn. The caller closes the picture. */
  capture(): Promise<ImageBitmap>
}

/** A legend box on the canvas, with a gear and a toggle, that can be dragged by the rest of it. */
export interface MovableLegend {
  readonly isCollapsed: boolean
  /** Returns the legend's box when it is not being dragged. Labels avoid this box. */
  restingBox(): Rect
  /** Returns what the press hit. The result "drag" means that a drag has begun. */
  handleLegendMouseDown(x: number, y: number): 'settings' | 'toggle' | 'drag' | false
  handleLegendMouseMove(x: number, y: number): boolean
  /** Returns where the drag has brought the legend, if it has moved. */
  handleLegendMouseUp(): Point | undefined
}
