import type { AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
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

/** `x` and `y` count in the window. */
export interface ContextMenuRequest {
  x: number
  y: number
  target: ContextMenuTarget
  /** Of the bar under a finger's long press. */
  time?: number
}

/** What a chart tells its host. None is called after `destroy`; one that throws is logged, and counts as returning false. */
export interface ChartCallbacks {
  /** Null when the pointer has left. */
  onMouseMove?(position: MousePosition | null): void
  /** In whole percent. */
  onZoomChange?(percent: number): void
  onViewportChange?(range: ViewportRange): void
  onPanEnd?(): void
  /** The view nears the oldest bar. A host that will not load now returns false, and is asked again. */
  onLoadMore?(): boolean | void
  /** True when the host has handled it; otherwise the view is reset. */
  onChartBodyDoubleClick?(): boolean | void
  onContextMenu?(request: ContextMenuRequest): void
  onAnnotationClick?(annotation: AnalysisAnnotation): void
  onDivergenceLabelClick?(indicatorType: string): void
  /** The id is that of a structure or of a candle signal. */
  onPatternLabelClick?(id: string): void
  onWyckoffLabelClick?(structureId: string): void
  /** The gear of the analysis's legend was pressed. */
  onOpenAnalysisSettings?(type: 'DOW_THEORY'): void
  onDowLegendMoved?(position: Point): void
  /** A long press has taken effect: a phone may answer with a tick that the finger feels. */
  onFeedbackCue?(cue: 'select'): void
  onRemoveIndicator?(type: string): void
  onEditIndicator?(type: string): void
  onToggleIndicatorVisibility?(type: string): void
  onEditDrawing?(id: string): void
  onSubPanelLayoutChange?(entries: SubPanelLayoutEntry[]): void
  /** The user has finished resizing a panel. */
  onSubPanelHeightCommit?(ratios: SubPanelHeightRatios): void
  onChanLunRecalcPendingChange?(pending: boolean): void
  /** The worker cannot draw: build a new chart without `useWorker`. Called once, never during construction. */
  onWorkerFallback?(): void
  /** A text that changes whenever the state of the `extraMarksProviders` does. */
  getMarksStateFingerprint?(): string
}

export interface RenderWorkerEvents {
  onRenderComplete(): void
  onFatalError(): void
}

export type OptionalPartName = 'indicatorManager' | 'analyses' | 'scripts' | 'marks' | 'drawingManager'

/**
 * The makers of the parts that live in higher folders. The chart disposes of what they return. A maker whose code is
 * still loading returns undefined, and hands its part to `context.adoptPart` later.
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
  /** Receives the canvases; its client size is the chart's. */
  container: HTMLElement
  theme: ThemeConfig
  mobile?: boolean
  useWorker?: boolean
  /** The host shows the panels' titles as page elements. */
  subPanelTitlesInDom?: boolean
  parts?: ChartParts
  extraMarksProviders?: readonly MarksProvider[]
  subscribeMarksStateChange?(listener: () => void): Release
  /** The system's clock and the page's window, unless given. */
  clock?: ChartClock
  display?: ChartDisplay
}
