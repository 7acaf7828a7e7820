import type { HostedChart } from '#chart/host/HostedChart.ts'
import { PlacedBatch, withoutSubPanels } from '#chart/indicators/scripts/PlacedBatch.ts'
import { installScriptParts } from '#chart/indicators/scripts/ScriptResults.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { ScriptChartOutput } from '#packages/core/scripts/ScriptChartOutput.ts'
import {
  EMPTY_SCRIPT_BATCH,
  type BacktestExecutionArtifacts,
  type ScriptOutputBatch,
  type ScriptTable,
} from '#packages/core/scripts/ScriptOutputBatch.ts'
import { chartSeriesKnowledge, mayShowResult, type SeriesKnowledge } from './chartSeriesKnowledge.ts'
import { mergeScriptBatches, toScriptBatch } from './toScriptBatch.ts'

/** One run, ready to be drawn on the bars that it was made from. */
export interface ScriptDrawing {
  placed: PlacedBatch
  knowledge: SeriesKnowledge
}

/** What the runner of a chart's active scripts needs of that chart. */
export interface ActiveScriptsTarget {
  /** Replaces the outputs of the active scripts, by their ids. */
  showActiveScripts(drawings: ReadonlyMap<string, ScriptDrawing>): void
  /** These tables, by script id, describe an earlier bar. Null returns to the newest. */
  showTablesOfBar(inspected: InspectedTables | null): void
}

interface InspectedTables {
  time: number
  tables: ReadonlyMap<string, readonly ScriptTable[]>
}

export function toScriptDrawing(output: Partial<ScriptChartOutput>, knowledge: SeriesKnowledge, title?: string) {
  return { placed: new PlacedBatch(toScriptBatch(output, title), knowledge.bars), knowledge }
}

/**
 * Makes the one batch that a chart draws: the outputs of its active scripts, and the last result that the script studio
 * or the agent applied. Each of them is left out while it belongs to another series or knows later bars than the chart.
 */
export class ChartScriptOutputs extends Owner implements ActiveScriptsTarget {
  private active: ReadonlyMap<string, ScriptDrawing> = new Map()
  private applied: ScriptDrawing | undefined
  private artifacts: ScriptDrawing | undefined
  private inspected: InspectedTables | null = null
  private shown: ScriptOutputBatch[] = []

  constructor(readonly chart: HostedChart) {
    super()
    installScriptParts(chart.controller.getContext())
    this.own(chart.barsChanged.add(() => this.publish()))
    this.own(() => chart.isDisposed || chart.controller.clearScriptResults())
  }

  showActiveScripts(drawings: ReadonlyMap<string, ScriptDrawing>): void {
    this.active = drawings
    this.publish()
  }

  showTablesOfBar(inspected: InspectedTables | null): void {
    if (inspected === this.inspected) return
    this.inspected = inspected
    this.publishTables()
  }

  /** Replaces the applied result and its artifacts. Without arguments it removes them. */
  showApplied(drawing?: ScriptDrawing, artifacts?: BacktestExecutionArtifacts): void {
    this.applied = drawing
    this.showArtifacts(artifacts, drawing?.knowledge ?? null)
  }

  showArtifacts(artifacts: BacktestExecutionArtifacts | undefined, knowledge: SeriesKnowledge | null): void {
    const placed = artifacts && knowledge && new PlacedBatch({ ...EMPTY_SCRIPT_BATCH, ...artifacts }, knowledge.bars)
    this.artifacts = placed ? { placed, knowledge } : undefined
    this.publish()
  }

  closeAppliedPanel(panelKey: string): void {
    if (!this.applied) return
    const { placed, knowledge } = this.applied
    this.applied = { knowledge, placed: new PlacedBatch(withoutSubPanels(placed.given, [panelKey]), knowledge.bars) }
    this.publish()
  }

  private publish(): void {
    const { chart } = this
    if (chart.isDisposed) return
    const current = chartSeriesKnowledge(chart.chartIndex)
    const bars = chart.controller.getViewport().getAllCandles()
    const visible = (drawing: ScriptDrawing | undefined) =>
      drawing && mayShowResult(drawing.knowledge, current) ? drawing.placed.on(bars) : undefined
    // An active script keeps its empty panels until it has run again, so that the chart is not laid out twice.
    const batches = [...this.active.values()].map((drawing) => visible(drawing) ?? drawing.placed.emptyPanels)
    batches.push(visible(this.applied) ?? EMPTY_SCRIPT_BATCH)
    const artifacts = visible(this.artifacts) ?? EMPTY_SCRIPT_BATCH
    const shown = [...batches, artifacts]
    if (shown.length === this.shown.length && shown.every((batch, index) => batch === this.shown[index])) return
    this.shown = shown
    chart.controller.setAllScriptResults(mergeScriptBatches(batches), artifacts)
    if (this.inspected) this.publishTables()
    chart.legend.refresh()
  }

  private publishTables(): void {
    const { inspected, chart } = this
    if (chart.isDisposed) return
    const ids = [...this.active.keys()]
    const tablesOf = ({ tables }: ScriptOutputBatch, index: number) =>
      (tables.length > 0 && inspected?.tables.get(ids[index] ?? '')) || tables
    chart.controller.setScriptTables(this.shown.flatMap(tablesOf), inspected && { time: inspected.time })
  }
}
