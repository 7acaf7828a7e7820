import type { AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
import type { ChanLunDivergence, ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import type { ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import type { ChartContext } from './assembly/ChartContext.ts'
import type { PainterFactories } from './assembly/createChartRenderers.ts'
import type { ChartClock } from './context/ChartClock.ts'
import type { MousePosition } from './context/records.ts'
import type { SubPanelHeightRatios, SubPanelLayoutEntry } from './frames/layout/SubPanel.ts'
import type { ChartDisplay } from './frames/watchContainer.ts'
import type { MarksProvider } from './marks/providers/MarksProvider.ts'
import type {
  AnalysesPart,
  DrawingsPart,
  IndicatorManagerPart,
  MarksPart,
  RenderWorkerPart,
  ScriptsPart,
} from './parts.ts'
import type { ViewportRange } from './viewport/ReadonlyViewport.ts'

export type ContextMenuTarget =
  | { kind: 'chart' }
  | { kind: 'subpanel'; panelType: string }
  | { kind: 'drawing'; drawingId: string }

/** A request to open the context menu. `x` and `y` are window coordinates. */
export interface ContextMenuRequest {
  x: number
  y: number
  target: ContextMenuTarget
  /** The time of the bar under the finger, when a long press opened the menu. */
  time?: number
}

/**
 * The callbacks through which a chart notifies its host. None is called after `destroy`. One that throws is logged, and
 * counts as returning false.
 */
export interface ChartCallbacks {
  /** The position is null when the pointer has left the chart. */
  onMouseMove?(position: MousePosition | null): void
  /**
   * Called when the crosshair of a linked chart stands on another bar here, or is gone. The values that the host shows
   * change with it, but it must not pass the move on.
   */
  onLinkedCrosshairMove?(): void
  /** The zoom is rounded to a whole percent. */
  onZoomChange?(percent: number): void
  onViewportChange?(range: ViewportRange): void
  onPanEnd?(): void
  /**
   * Called when the view nears the oldest bar. A host that will not load now returns false, and is asked again later.
   */
  onLoadMore?(): boolean | void
  /** Return true if the host has handled the double click. Otherwise the chart resets the view. */
  onChartBodyDoubleClick?(): boolean | void
  onContextMenu?(request: ContextMenuRequest): void
  /** Called when the user wants a highlight with `isClosable` gone. It stays until the host takes it away. */
  onHighlightClose?(): void
  onAnnotationClick?(annotation: AnalysisAnnotation): void
  onChanLunSignalClick?(signal: ChanLunSignal | ChanLunDivergence): void
  onDivergenceLabelClick?(indicatorType: string): void
  /** The id is that of a structure or of a candle signal. */
  onPatternLabelClick?(id: string): void
  onWyckoffLabelClick?(structureId: string): void
  /** Called when the gear button in the analysis's legend is pressed. */
  onOpenAnalysisSettings?(type: 'DOW_THEORY'): void
  onDowLegendMoved?(position: Point): void
  /** Called when a long press takes effect, so that a phone can give haptic feedback. */
  onFeedbackCue?(cue: 'select'): void
  onRemoveIndicator?(type: string): void
  onEditIndicator?(type: string): void
  onToggleIndicatorVisibility?(type: string): void
  onEditDrawing?(id: string): void
  onSubPanelLayoutChange?(entries: SubPanelLayoutEntry[]): void
  /** Called when the comparisons take another number of rows below the prices. Only on a phone does the engine draw them. */
  onComparisonRowsChange?(count: number): void
  /** Called when the user has finished resizing a panel. */
  onSubPanelHeightCommit?(ratios: SubPanelHeightRatios): void
  onChanLunRecalcPendingChange?(pending: boolean): void
  /**
   * Called once when the worker cannot draw, never during construction. The host should build a new chart without
   * `useWorker`.
   */
  onWorkerFallback?(): void
  /** Returns a string that changes whenever the state of the `extraMarksProviders` does. */
  getMarksStateFingerprint?(): string
}

export interface RenderWorkerEvents {
  onRenderComplete(): void
  onFatalError(): void
}

export type OptionalPartName = 'indicatorManager' | 'analyses' | 'scripts' | 'marks' | 'drawingManager'

/**
 * Factories for the parts that live in higher folders. The chart disposes of what they return. A factory whose code is
 * still loading returns undefined, and passes its part to `context.adoptPart` later.
 */
export interface ChartParts extends PainterFactories {
  indicatorManager?(context: ChartContext): IndicatorManagerPart | undefined
  analyses?(context: ChartContext): AnalysesPart | undefined
  scripts?(context: ChartContext): ScriptsPart | undefined
  marks?(context: ChartContext): MarksPart | undefined
  drawingManager?(context: ChartContext): DrawingsPart | undefined
  /** Takes over `context.canvas`, on which no 2D context has been asked for. */
  workerBridge?(context: ChartContext, events: RenderWorkerEvents): RenderWorkerPart
}

export const INITIAL_SETTINGS = [
  'showGrid',
  'gridIntervalMode',
  'gridIntervalCandles',
  'showVolume',
  'showCrosshair',
  'showCrosshairInfoPanel',
  'chartType',
] as const

export interface ChartControllerOptions
  extends ChartCallbacks, Partial<Pick<ChartSettings, (typeof INITIAL_SETTINGS)[number]>> {
  /** The element that receives the canvases. The chart takes its client size. */
  container: HTMLElement
  theme: ThemeConfig
  mobile?: boolean
  useWorker?: boolean
  /** True when the host shows the panels' titles as HTML elements. */
  subPanelTitlesInDom?: boolean
  parts?: ChartParts
  extraMarksProviders?: readonly MarksProvider[]
  subscribeMarksStateChange?(listener: () => void): Release
  /** The clock and the display default to the system's clock and the page's window. */
  clock?: ChartClock
  display?: ChartDisplay
}
