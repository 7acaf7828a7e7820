/*
 * Holds a chart's script outputs and backtest artifacts as `PlacedBatch` objects and copies what
 * should show into the layers of the chart context. A change first replaces the held state, then
 * `assignLayers` places it on the current bars, writes the layers and asks for a redraw.
 * `setScriptTables` takes a shorter way and writes just the tables. Hiding keeps the content but
 * shows an empty batch in its place. Edits start from the batch as shown and forget the object
 * that the host passed in, so hiding by that object is refused afterwards.
 */
import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { formatScriptValue } from '#chart/engine/legend/readouts/formatScriptValue.ts'
import { scriptIdOfPlot } from '#chart/engine/panels/scriptPanelKey.ts'
import type { ScriptLegendPlot, ScriptsPart } from '#chart/engine/parts.ts'
import { STYLES_WITH_BASE } from '#chart/indicators/strokes/scales/computeScriptSubPanelRange.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import {
  EMPTY_SCRIPT_BATCH,
  type BacktestExecutionArtifacts,
  type ScriptOutputBatch,
  type ScriptShape,
  type ScriptTable,
} from '#packages/core/scripts/ScriptOutputBatch.ts'
import { PlacedBatch, withoutSubPanels } from './PlacedBatch.ts'
import { ScriptPlotPass } from './ScriptPlotPass.ts'

/** Gives a chart its script results and their painter. Their code loads after the page's first chart. */
export function installScriptParts(context: ChartContext): void {
  // Once the context has its scripts part, another call changes nothing, so results already held
  // are not replaced by an empty part.
  if (context.scripts) return
  context.renderers.scriptRenderer = new ScriptPlotPass(context)
  context.adoptPart('scripts', new ScriptResults(context))
}

/**
 * Keeps what the scripts of one chart have produced, and writes it to the chart's script layers. What it is given
 * counts by the chart's bars at that moment, and stays on those bars whatever is loaded later. It draws nothing.
 */
export class ScriptResults extends Owner implements ScriptsPart {
  private content: PlacedBatch | undefined
  private artifacts: PlacedBatch | undefined
  /** The object by which the host knows the content. An edit forgets it. */
  private lastBatch: ScriptOutputBatch | undefined
  private isHidden = false
  private showsSignalShapes = false

  readonly formatScriptValue = formatScriptValue

  constructor(private readonly context: ChartContext) {
    super()
    this.own(() => (this.content = this.artifacts = this.lastBatch = undefined))
  }

  /** Replaces all results. If `artifacts` is omitted the current ones are kept, and null clears them. */
  setAllScriptResults(
    batch: ScriptOutputBatch,
    artifacts?: BacktestExecutionArtifacts | null,
    { hidden = false } = {},
  ): void {
    if (artifacts !== undefined) this.artifacts = artifacts ? this.hold(artifacts) : undefined
    this.content = this.hold(batch)
    this.lastBatch = batch
    this.isHidden = hidden
    this.context.scriptTablesTimeSlice = null
    this.assignLayers()
  }

  /**
   * Works only for the very object that was last given to `setAllScriptResults`, compared by
   * identity. False means that this batch is no longer the content and nothing was changed. True
   * means that the wanted state holds, even if it held before.
   */
  setScriptResultsHidden(batch: ScriptOutputBatch, hidden: boolean): boolean {
    if (batch !== this.lastBatch) return false
    if (hidden === this.isHidden) return true
    this.isHidden = hidden
    this.assignLayers()
    return true
  }

  setBacktestExecutionArtifacts(artifacts: BacktestExecutionArtifacts | null): void {
    this.artifacts = artifacts ? this.hold(artifacts) : undefined
    this.assignLayers()
  }

  /** While it is off, a backtest's fills take the place of the strategy's own markers above and below the bars. */
  setScriptSignalShapesVisible(visible: boolean): void {
    if (visible === this.showsSignalShapes) return
    this.showsSignalShapes = visible
    this.assignLayers()
  }

  /** A time slice says that the tables describe an earlier bar. No other layer is touched, so none travels again. */
  setScriptTables(tables: readonly ScriptTable[], timeSlice: { time: number } | null = null): void {
    // The shown batch already counts by the current bars, which is what `hold` needs, since it
    // ties the layers to those bars. While results are hidden the shown batch is empty, so just
    // the new tables are kept.
    this.content = this.hold({ ...this.shownBatch(), tables })
    this.lastBatch = undefined
    this.isHidden = false
    Object.assign(this.context, { scriptTables: tables, scriptTablesTimeSlice: timeSlice })
    // The flag is only raised here. An empty list of tables must not lower it, because other
    // layers may still have output.
    this.context.hasScriptOutput ||= tables.length > 0
    this.context.redraw()
  }

  clearScriptResults(): void {
    this.content = this.artifacts = this.lastBatch = undefined
    this.context.scriptTablesTimeSlice = null
    this.assignLayers()
  }

  clearScriptSubPanel(key: string): void {
    this.removeSubPanels([key])
  }

  clearAllScriptSubPanels(): void {
    // A panel's `type` serves as its key.
    this.removeSubPanels(this.shownBatch().subPanels.map(({ type }) => type))
  }

  syncScriptLayersAfterCandlesReplaced(): void {
    this.assignLayers()
  }

  /**
   * No offset is added here. `PlacedBatch` finds it from the bar times, so adding one as well
   * would move everything twice.
   */
  offsetScriptBarIndices(): void {
    this.assignLayers()
  }

  syncScriptReplayMode(): void {
    // Replay mode affects only the artifacts, so without them the layers would come out the same.
    if (this.artifacts) this.assignLayers()
  }

  getHasScriptResults(): boolean {
    return this.context.hasScriptOutput
  }

  /**
   * Reads the layers of the context, not the held content, so hidden results have no plots in the
   * legend.
   */
  getLegendPlots(): ScriptLegendPlot[] {
    const { scriptPlotOverlays, scriptPlotSubPanels } = this.context
    return [...scriptPlotOverlays, ...scriptPlotSubPanels.map(({ plot }) => plot)]
      .filter((plot) => !plot.hidden)
      .map((plot) => ({ ...plot, scriptId: scriptIdOfPlot(plot.id) }))
  }

  /**
   * Read anew at each use, because placing depends on the bars that the chart has now.
   */
  private get bars() {
    return this.context.viewport.getAllCandles()
  }

  /**
   * `layers` must count by the chart's current bars. Layers that are not given are empty.
   */
  private hold(layers: Partial<ScriptOutputBatch>): PlacedBatch {
    return new PlacedBatch({ ...EMPTY_SCRIPT_BATCH, ...layers }, this.bars)
  }

  private shownBatch(): ScriptOutputBatch {
    return (!this.isHidden && this.content?.on(this.bars)) || EMPTY_SCRIPT_BATCH
  }

  private removeSubPanels(keys: readonly string[]): void {
    this.lastBatch = undefined
    // Other panels and the outputs of the main pane survive, now tied to the current bars.
    this.content = this.hold(withoutSubPanels(this.shownBatch(), keys))
    this.assignLayers()
  }

  private assignLayers(): void {
    if (this.isDisposed) return
    const { context } = this
    const batch = this.shownBatch()
    const artifacts = this.artifacts?.on(this.bars) ?? EMPTY_SCRIPT_BATCH
    const drawn = context.isReplay ? EMPTY_SCRIPT_BATCH : artifacts
    // This asks for `artifacts` and not `drawn`: in replay the fills are not drawn, yet they still
    // keep the strategy's own markers hidden.
    const hidesSignals = !this.showsSignalShapes && artifacts.shapes.length > 0
    const shapes = hidesSignals ? batch.shapes.filter((shape) => !isScriptSignalShape(shape)) : batch.shapes
    // Called before and after the layers are written. Only the panels' types, titles and order
    // count, so new values in the same panels cost no new layout.
    const structureOf = () => JSON.stringify(context.scriptSubPanels.map(({ type, title }) => [type, title]))
    const structure = structureOf()

    // The same pass paints both kinds, so the overlay results give way as soon as there are plots
    // for the main pane.
    context.scriptOverlays = batch.plotOverlays.length > 0 ? EMPTY_SCRIPT_BATCH.overlays : batch.overlays
    context.scriptSubPanels = batch.subPanels
    context.scriptPlotOverlays = batch.plotOverlays
    context.scriptPlotSubPanels = batch.plotSubPanels
    context.scriptPlotCandles = batch.plotCandles
    context.scriptShapes = [...shapes, ...drawn.shapes]
    context.scriptLines = [...batch.lines, ...drawn.lines]
    context.scriptLabels = [...batch.labels, ...drawn.labels]
    context.scriptLinefills = batch.linefills
    context.scriptBoxes = batch.boxes
    context.scriptHlines = batch.hlines
    context.scriptBgcolors = batch.bgcolors
    context.scriptFills = batch.fills
    context.scriptTables = batch.tables
    // `barcolors` may be missing, hence the optional chaining. One layer with an entry is enough
    // to set the flag, without which the main pane gets no script drawing.
    context.hasScriptOutput = [batch, drawn].some((layers) => Object.values(layers).some((list) => list?.length))
    context.renderers.candlestickRenderer.setScriptBarcolors(batch.barcolors)

    // Bars from 0 would flatten the candles.
    const lines = batch.plotOverlays.filter(({ hidden, style }) => !hidden && !STYLES_WITH_BASE.has(style))
    // Plots in sub-panels stay out of the price scale. The overlay results are taken from the
    // context, where they are already empty if there are plot overlays.
    const prices = [
      ...lines.map(({ values }) => values),
      ...context.scriptOverlays.flatMap((result) => Object.values(result.values)),
    ]
    context.viewport.setScriptPriceSources(prices.map((values) => ({ values })))
    // The layout has to follow the new panels before the chart is redrawn.
    if (structureOf() !== structure) context.renderPipeline.updateLayout()
    context.redraw()
  }
}

/**
 * True for a strategy's plain markers above or below the bars. Markers of a named rule, those in a
 * sub-panel and those at a price, the top or the bottom are not signals, so they stay beside a
 * backtest's fills.
 */
export function isScriptSignalShape({ ruleName, panel, scriptSubPanelKey, location }: ScriptShape): boolean {
  return !ruleName && !panel && !scriptSubPanelKey && (location === 'belowbar' || location === 'abovebar')
}
