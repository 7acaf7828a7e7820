import type { TrainingBlindState } from '#chart/engine/axes/time/trainingBlind.ts'
import type { ComparisonSeries } from '#chart/engine/bars/comparisons.ts'
import type { DailyBasicIndex } from '#chart/engine/crosshair/dailyBasic.ts'
import type { SubPanel, SubPanelDivider, SubPanelHeightRatios } from '#chart/engine/frames/layout/SubPanel.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import type {
  PatternArrowMarker,
  PatternCircleHighlight,
  PatternGuideLabel,
  PatternHighlightRange,
} from '#chart/engine/highlights/highlights.ts'
import type { SupportResistanceLine } from '#chart/engine/price-line/levels/SupportResistanceLine.ts'
import type { AgentNotePane } from '#packages/core/analysis/agentNotes.ts'
import { AnalysesState } from '#packages/core/analysis/AnalysesState.ts'
import type { AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { PatternOverlay } from '#packages/core/analysis/patterns.ts'
import type { ResonanceBarVote } from '#packages/core/analysis/resonance.ts'
import { DEFAULT_RESONANCE_THRESHOLD } from '#packages/core/analysis/resonanceThreshold.ts'
import type { WyckoffOverlay } from '#packages/core/analysis/wyckoff.ts'
import { CHART_SETTINGS_DEFAULTS as DEFAULTS, type ChartType } from '#packages/core/chart/ChartSettings.ts'
import { DEFAULT_VOLUME_PROFILE_PARAMS } from '#packages/core/indicators/VolumeProfileParams.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import type { ScriptOutputBatch } from '#packages/core/scripts/ScriptOutputBatch.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import type { LegendContext, MousePosition, OverlayIndicatorEntry, SubIndicatorEntry } from './records.ts'

const DERIVED_TYPES: ReadonlySet<ChartType> = new Set(['renko', 'range', 'line_break', 'kagi', 'point_figure'])

/**
 * Everything besides the viewport that decides what a chart looks like, with its start values. It holds plain data
 * only, because it is posted to the render worker; replace a list instead of changing it, or the worker will not
 * notice. The comment above each group of fields names who writes them.
 */
export class ChartState extends AnalysesState {
  // The instrument, written by the data manager.
  currentSymbolCode = ''
  currentSymbolName = ''
  currentMarket = ''
  currentAssetType: string | undefined
  currentSymbolKind: string | undefined
  currentSessionProfile: string | undefined
  currentSymbolCategory: string | undefined
  currentTimeframe = '1d'
  latestQuotePrice: number | null = null
  latestQuoteTimestamp = 0
  comparisonSeries: readonly ComparisonSeries[] = []
  theme = CLASSIC_DARK_THEME

  // The decimals of price labels, which `formatPrice` uses. They are determined again for each series.
  priceDecimals = 2

  // The screen, set from the options. The render pipeline writes the pixel ratio.
  mobile = false
  subPanelTitlesInDom = false
  pixelRatio = 1

  // Display settings, written by the controller. Those of the workspace arrive by their names.
  chartType = DEFAULTS.chartType
  showGrid = DEFAULTS.showGrid
  gridIntervalMode = DEFAULTS.gridIntervalMode
  gridIntervalCandles = DEFAULTS.gridIntervalCandles
  showLabels = DEFAULTS.showLabels
  showVolume = DEFAULTS.showVolume
  /** 0 switches the average off. */
  volumeMaPeriod = DEFAULTS.volumeMaPeriod
  showCrosshair = DEFAULTS.showCrosshair
  showCrosshairInfoPanel = DEFAULTS.showCrosshairInfoPanel
  showGapMarks = DEFAULTS.showGapMarks
  showHighLowMarks = DEFAULTS.showHighLowMarks
  showCurrentPriceLine = true
  priceLineFollowsView = false
  hideBarCountdown = false
  isReplay = false
  trainingBlind: TrainingBlindState | null = null
  dailyBasicIndex: DailyBasicIndex | null = null
  supportResistanceLines: readonly SupportResistanceLine[] = []
  legendContext: LegendContext | null = null
  /** How many CSS px of the chart the host's elements cover. */
  legendTopInset = 0
  legendRightInset = 0
  resonanceLampBox: Rect | null = null

  // Results, written by the indicator manager and the scripts.
  overlayIndicators: readonly OverlayIndicatorEntry[] = []
  subIndicators: readonly SubIndicatorEntry[] = []
  showVolumeProfile = false
  volumeProfileParams = DEFAULT_VOLUME_PROFILE_PARAMS
  scriptSubPanels: readonly SubIndicatorEntry[] = []
  hasScriptOutput = false
  scriptOverlays: ScriptOutputBatch['overlays'] = []
  scriptPlotOverlays: ScriptOutputBatch['plotOverlays'] = []
  scriptPlotSubPanels: ScriptOutputBatch['plotSubPanels'] = []
  scriptPlotCandles: ScriptOutputBatch['plotCandles'] = []
  scriptShapes: ScriptOutputBatch['shapes'] = []
  scriptLines: ScriptOutputBatch['lines'] = []
  scriptLinefills: ScriptOutputBatch['linefills'] = []
  scriptBoxes: ScriptOutputBatch['boxes'] = []
  scriptHlines: ScriptOutputBatch['hlines'] = []
  scriptBgcolors: ScriptOutputBatch['bgcolors'] = []
  scriptFills: ScriptOutputBatch['fills'] = []
  scriptLabels: ScriptOutputBatch['labels'] = []
  scriptTables: ScriptOutputBatch['tables'] = []
  /** The bar that the tables describe, while that is not the newest. */
  scriptTablesTimeSlice: { time: number } | null = null

  // Marks, written by the controller and the marks part.
  /** The votes by bar index. Bars that were prepended after the vote have none. */
  resonanceBars: readonly (ResonanceBarVote | undefined)[] = []
  resonanceCanvasMarkersEnabled = false
  resonanceThreshold = DEFAULT_RESONANCE_THRESHOLD
  divergenceRecords: readonly DivergenceRecord[] = []
  divergenceAnnotationsEnabled = false
  divergenceIdleAlpha = 0.3
  analysisAnnotations: readonly AnalysisAnnotation[] = []
  agentIndicatorNotes: readonly AgentNotePane[] = []
  patternOverlay: PatternOverlay | null = null
  patternAnnotationsEnabled = false
  wyckoffOverlay: WyckoffOverlay | null = null
  wyckoffAnnotationsEnabled = false

  // Highlights, written by navigation.
  patternHighlightRange: PatternHighlightRange | null = null
  patternArrowMarker: PatternArrowMarker | null = null
  patternCircleHighlight: PatternCircleHighlight | null = null
  patternGuideLabel: PatternGuideLabel | null = null
  patternHighlightAnimStart: number | null = null
  flashArrow: (PatternArrowMarker & { elapsedMs: number }) | null = null

  // The user's panel settings, written by input and the controller. Call `updateLayout` after a change.
  collapsedPanels = new Set<string>()
  subPanelOrder: string[] = []
  subPanelHeightRatios: SubPanelHeightRatios = {}

  // The panels as laid out, written by the render pipeline.
  subPanels: SubPanel[] = []
  subPanelDividers: SubPanelDivider[] = []

  // The pointer, written by input.
  mousePosition: MousePosition | null = null
  isDragging = false
  isPriceAxisDragging = false
  isTimeAxisDragging = false
  subPanelDragging: { panelIndex: number } | null = null
  subPanelResizing: { dividerIndex: number } | null = null
  /** −2 means that no divider is hovered, because −1 is the divider below the price pane. */
  hoveredSubPanelDividerIndex = -2
  hoveredAnnotation: AnalysisAnnotation | null = null
  /** The middle of the hovered annotation's top edge. */
  annotationTooltipPos: { x: number; y: number } | null = null
  hoveredDivergenceKey: string | null = null
  /** The pointer rests on a text that somebody has written on the chart. */
  isOverTextDrawing = false
  /** The host has a panel open that explains the ChanLun signal under the pointer. A tooltip would repeat its words. */
  isSignalExplained = false
  /** The pointer places a drawing or moves one. */
  isDrawing = false
  hoveredAgentNoteId: string | null = null
}

/** Returns the chart's instrument in the form that the functions on trading hours take. */
export function instrumentOf(state: Readonly<ChartState>): SessionInstrument {
  return {
    symbol: state.currentSymbolCode,
    market: state.currentMarket,
    type: state.currentAssetType,
    kind: state.currentSymbolKind,
    category: state.currentSymbolCategory,
    sessionProfile: state.currentSessionProfile,
  }
}

/**
 * Whether the type draws elements of its own in place of bars. Nothing that is tied to the slot of a bar can be shown
 * with such a type.
 */
export function isDerivedChartType(chartType: ChartType): boolean {
  return DERIVED_TYPES.has(chartType)
}
