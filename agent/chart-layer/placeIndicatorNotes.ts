/*
 * Places the notes of one operation on the volume pane or on a single indicator's panel. The
 * target is settled first, then the notes are checked against the chart's bars and values, and
 * only what fits is handed to the note records. Switching the volume pane on is the one change
 * made to the workspace's settings, and it is taken back when no note is added. The returned undo
 * names the added notes and tells whether that pane was switched on.
 */
import { assertShown, ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { chartIndicatorInstances, findInstance } from '#agent/indicators/indicatorInstances.ts'
import { t } from '#app/i18n/i18n.ts'
import { panelInstanceKey } from '#chart/engine/frames/layout/layoutSubPanels.ts'
import { agreesWithPanel, noteAmplitudeOf, noteSeriesOf } from '#chart/engine/notes/locateNotePane.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { loadedIndicatorCode, loadIndicatorCode } from '#chart/host/indicators/indicatorCode.ts'
import { indicatorsOnChart } from '#chart/host/indicators/indicatorsOnChart.ts'
import { mountedChart } from '#chart/host/linking/mountedCharts.ts'
import { viewLimitOf } from '#chart/host/viewLimits.ts'
import { indicatorParamsMatch } from '#chart/indicators/catalogue/indicatorParamsMatch.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { ChartOpOf } from '#packages/core/agent/actions/ChartOp.ts'
import type { AgentIndicatorNote, AgentNoteTarget } from '#packages/core/analysis/agentNotes.ts'
import { NOTE_LINES } from '#packages/core/analysis/noteLines.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { lastAtOrBefore } from '#chart/engine/time/slotMapping.ts'
import { addAiLayerNotes } from '#state/agent/aiLayerRecords.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'

/**
 * What a later undo needs to find these notes again.
 */
export interface NotesUndo {
  kind: 'indicator_note'
  /**
   * Turn id and operation index joined by a colon, so operation 2 of turn `t1` gives `t1:2`.
   */
  groupId: string
  ids: string[]
  /** Placing the notes has switched the volume pane on. */
  volumeShown?: true
}

/** Returns what a panel shows at a bar, or undefined where it shows nothing. */
type ValueAt = (line: string, index: number) => number | undefined

/** Pins notes to the volume pane or an indicator's panel. Throws a `ChartOpError` when none fits or would show. */
export async function applyIndicatorNotes(
  turn: Pick<ActionTurn, 'id' | 'createdAt'>,
  { target, notes }: ChartOpOf<'indicator_note'>,
  opIndex: number,
  chartIndex: number,
): Promise<{ ids: string[]; skipped: number; undo: NotesUndo }> {
  const state = useAppStore.getState()
  assertShown(viewLimitOf(state, chartTimeframeOf(state, chartIndex)))
  const chart = mountedChart(chartIndex)
  const series = chartSeriesOf(state, chartIndex)
  // Stays undefined for the volume pane, and the steps below take a missing config to mean volume.
  const config = chart && target.pane === 'indicator' ? findPanel(chart, target) : undefined
  // A chart without candles counts as unavailable too, since no note could be matched to a bar.
  if (!chart || !series || chart.controller.getViewport().getAllCandles().length === 0) throw unavailable()
  // This has to come before `showVolume`: when nothing fits, the error leaves the user's settings
  // untouched.
  const fitting = await keepFitting(chart, notes, config)
  if (fitting.length === 0) throw new ChartOpError('anchor_out_of_range')

  // True only if this call switched the pane on. A pane that was on already is neither reported in
  // the undo nor switched off after a failure.
  const volumeShown = target.pane === 'volume' && showVolume()
  // The panel is found again by its parameters. The name that the agent knows it by changes with the list.
  const { instanceId: _name, ...kept } = target
  // A rejected promise becomes undefined here, which keeps a failure apart from a result that
  // added nothing. The first ends as `chart_unavailable`, the second as `drawing_duplicate`. A
  // creation time that can't be parsed gives NaN and falls back to the current time.
  const result = await addAiLayerNotes({
    ...series,
    turnId: turn.id,
    opIndex,
    target: kept,
    ...(config && { instanceKey: panelInstanceKey(config) }),
    ...(volumeShown && { volumeShown }),
    notes: fitting,
    createdAt: Date.parse(turn.createdAt) || Date.now(),
  }).catch(() => undefined)
  if (!result?.added.length) {
    if (volumeShown) useAppStore.getState().updateChartSettings({ showVolume: false })
    throw result ? new ChartOpError('drawing_duplicate', t('chartAgent.chartOps.err.drawingDuplicate')) : unavailable()
  }
  const { added: ids } = result
  const undo = { kind: 'indicator_note' as const, groupId: `${turn.id}:${opIndex}`, ids }
  // `skipped` counts the notes that did not fit together with those that were not added: of 5
  // notes, 4 fitting and 3 added give 2.
  return { ids, skipped: notes.length - ids.length, undo: volumeShown ? { ...undo, volumeShown } : undo }
}

/** The one indicator that the notes are about, if its panel shows what they were written about. */
function findPanel(chart: HostedChart, { indicatorId = '', instanceId, params }: AgentNoteTarget): IndicatorConfig {
  const name = getIndicatorMeta(indicatorId)?.name ?? indicatorId
  // `Object.hasOwn` keeps inherited names such as `toString` from passing as supported indicators.
  if (!Object.hasOwn(NOTE_LINES, indicatorId)) {
    throw new ChartOpError('invalid_params', t('chartAgent.chartOps.err.noteUnsupported', { name }))
  }
  // An `instanceId` that finds nothing leaves this undefined. No config equals that, so the search
  // below comes out empty and throws instead of falling back to another panel of the same type.
  const named = instanceId === undefined ? undefined : findInstance(instanceId)?.config
  const panels = chartIndicatorInstances().filter(
    ({ config }) =>
      config.type === indicatorId && config.panelId !== 'main' && (instanceId === undefined || config === named),
  )
  const [config] = panels.map((panel) => panel.config)
  if (!config) throw new ChartOpError('unknown_indicator', t('chartAgent.chartOps.err.notePane', { name }))
  // Two panels of one type without an `instanceId` are ambiguous, so neither is chosen.
  if (panels.length > 1)
    throw new ChartOpError('unknown_indicator', t('chartAgent.chartOps.err.notePaneTwice', { name }))
  const { source = '', visible } = config
  // An absent `source` counts as the close, and an absent `visible` as shown. `includes` compares
  // by identity, so `config` must be the very object that the chart holds, not a copy.
  if (visible === false || !['', 'close'].includes(source) || !indicatorsOnChart(chart).includes(config)) {
    throw new ChartOpError('unknown_indicator', t('chartAgent.chartOps.err.notePane', { name }))
  }
  // Notes written for other parameters would describe another line than the one on the panel.
  if (!indicatorParamsMatch(indicatorId, params, config.params)) {
    throw new ChartOpError('invalid_params', t('chartAgent.chartOps.err.noteParams', { name }))
  }
  return config
}

/** Notes at a time need that very bar, and a point needs its line there. Levels and zones always fit. */
async function keepFitting(
  chart: HostedChart,
  notes: readonly AgentIndicatorNote[],
  config: IndicatorConfig | undefined,
): Promise<AgentIndicatorNote[]> {
  const viewport = chart.controller.getViewport()
  const bars = viewport.getAllCandles()
  const lastIndex = lastKnownIndex(viewport)
  // A missing time becomes NaN, which equals no bar's time and so gives undefined. With bars at
  // 10, 20 and 30, a time of 20 gives index 1, while 25 gives undefined instead of the nearest
  // bar. Bars after `lastIndex` are refused as well.
  const indexAt = (timeMs = NaN) => {
    const index = lastAtOrBefore(bars.time, timeMs)
    return index >= 0 && index <= lastIndex && bars.time[index] === timeMs ? index : undefined
  }
  const hasPoints = notes.some(({ kind }) => kind === 'point')
  // Only points are compared with values, so other kinds spare the computation.
  const values = config && hasPoints ? await computeValues(chart, config) : {}
  // The volume pane has a single series, so the name of the line is ignored there.
  const valueAt: ValueAt = config
    ? (line, index) => noteSeriesOf(config.type, values, line)?.[index]
    : (_, index) => bars.volume[index]
  const amplitude = config ? noteAmplitudeOf(config.type, values, viewport.getVisibleRange()) : 0

  return notes.filter(({ kind, timeMs, toMs, line = '', value = NaN }) => {
    if (kind === 'hline' || kind === 'zone') return true
    const index = indexAt(timeMs)
    if (index === undefined) return false
    // A span needs a bar at both ends, but no value.
    if (kind === 'span') return indexAt(toMs) !== undefined
    // A point without a value of its own carries NaN into the comparison, and a bar where the line
    // has no finite value drops the note.
    const own = valueAt(line, index)
    return isFiniteNumber(own) && agreesWithPanel(value, own, amplitude)
  })
}

/** The indicator may have been opened a moment ago, so that its panel has no values yet. */
async function computeValues(chart: HostedChart, config: IndicatorConfig) {
  // `loadedIndicatorCode` is read without a null check below, so the loading must have finished
  // first.
  await loadIndicatorCode()
  const { signal } = new AbortController()
  const bars = chart.controller.getViewport().getAllCandles()
  const { results, pooled } = loadedIndicatorCode()!.computeIndicators({
    entries: [config],
    bars,
    symbolKey: chart.session.symbol?.code ?? '',
    signal,
  })
  // A result is either there at once or arrives through `pooled`, which is awaited only in that
  // case. Both are keyed by the config object. With neither, the empty record stands for a panel
  // without values.
  return (results.get(config) ?? (await pooled)?.get(config))?.values ?? {}
}

/** Returns whether the volume pane had to be switched on for it. */
function showVolume(): boolean {
  // Holds the getter, not a snapshot, so that the check after the update reads the new state.
  const workspace = useAppStore.getState
  if (workspace().chartSettings.showVolume) return false
  workspace().updateChartSettings({ showVolume: true })
  // If the setting did not take, the notes would go to a pane that isn't there.
  if (!workspace().chartSettings.showVolume) throw unavailable()
  return true
}

function unavailable(): ChartOpError {
  return new ChartOpError('chart_unavailable', t('chartAgent.chartOps.err.chartUnavailable'))
}
