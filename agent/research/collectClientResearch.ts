/*
 * Gathers what a chart's analyses currently show into one snapshot. The collector first compares
 * the caller's context with the live context and the chart's own timeframe, and gives up with
 * undefined on a mismatch. It then walks an ordered table of builders, skips those whose tool is
 * closed, and hands the others the context, the chart and the sources. Each builder fetches its
 * analysis and passes it to a function under results/, which turns it into plain data or
 * undefined. Workspace state is reached through an interface, so other sources can take the place
 * of the stores.
 */
import { currentAgentChartContext, isContextReady, sameChartContext } from '#agent/asking/charts/agentChartContext.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { ADVANCED_INDICATOR_CATALOG } from '#chart/indicators/catalogue/advancedIndicatorCatalog.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { ClientResearchResult, ClientResearchSnapshot } from '#packages/core/agent/clientResearch.ts'
import { visibleDivergenceRecords, type DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { ResonanceSnapshot } from '#packages/core/analysis/resonance.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { isAnalysisShown } from '#state/analyses/analysisEntries.ts'
import { DivergencePanelStore } from '#state/analyses/DivergencePanelStore.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { chanlunResearchSnapshot } from './results/chanlunResearch.ts'
import { patternsResearchSnapshot, volumeProfileResearchSnapshot } from './results/priceResearch.ts'
import { divergenceResearchSnapshot, resonanceResearchSnapshot } from './results/signalResearch.ts'
import { smcResearchSnapshot } from './results/smcResearch.ts'
import { dowTheoryResearchSnapshot, mainForceResearchSnapshot } from './results/trendResearch.ts'

const MAX_CHARTS = 10

type ToolState = ClientResearchSnapshot['tools'][number]

/** The workspace, as far as the snapshot needs it. */
export interface ClientResearchSources {
  /** Undefined while the chart is between two series. */
  currentContext(chartIndex: number): AgentChartContext | undefined
  /**
   * Without a controller there is nothing to read, and the collector returns undefined for the
   * whole snapshot.
   */
  chart(chartIndex: number): ChartController | undefined
  /**
   * Lists closed tools as well as open ones. The collector filters by state itself and sends the
   * full list along.
   */
  toolStates(): ToolState[]
  resonance(chartId: string): ResonanceSnapshot | undefined
  /** The identity of the instrument whose bars the chart shows. */
  seriesSymbolKey(chartId: string): string | null
  /** Those that the user sees. Undefined while they are being computed. */
  divergence(chartId: string): readonly DivergenceRecord[] | undefined
  now(): number
}

const workspaceSources: ClientResearchSources = {
  currentContext(chartIndex) {
    // The spread makes a copy in which the requested chart counts as the active one. That way the
    // context of a chart in the background can be read without changing the store.
    const context = currentAgentChartContext({ ...useAppStore.getState(), activeChartIndex: chartIndex })
    return context && isContextReady(context) ? context : undefined
  },
  chart: (chartIndex) => chartSyncManager.controllerOf(chartIdOf(chartIndex)),
  toolStates: researchToolStates,
  resonance: (chartId) => ResonancePanelStore.getState().chartRuntimeById[chartId],
  seriesSymbolKey: (chartId) => useAppStore.getState().getChartSession(chartId).seriesSymbolKey,
  divergence(chartId) {
    const { chartRuntimeById, config } = DivergencePanelStore.getState()
    const records = chartRuntimeById[chartId]
    // An empty list is truthy and goes through the filter, so "computed, nothing found" stays
    // distinct from undefined, which means there are no records for this chart yet.
    return records && visibleDivergenceRecords(records, config)
  },
  now: Date.now,
}

const log = createLogger('ClientResearch')

/** Whether each research tool is on the charts. */
export function researchToolStates(): ToolState[] {
  return ADVANCED_INDICATOR_CATALOG.map(({ type }) => ({
    tool: type,
    state: isAnalysisShown(type) ? 'open' : 'closed',
  }))
}

/**
 * Describes what the analyses of a chart show now. It reads results that the chart holds already, and computes only the
 * patterns and the volume profile. Returns undefined unless everything belongs to the chart that the context describes.
 */
export function collectClientResearch(
  chartIndex: number,
  context: AgentChartContext | undefined,
  sources = workspaceSources,
): ClientResearchSnapshot | undefined {
  // The range test is written as a negation so that NaN fails it too. Indexes from 0 to 9 pass,
  // and the context must also carry the id that belongs to the index.
  if (!context || !(chartIndex >= 0 && chartIndex < MAX_CHARTS) || context.chartId !== chartIdOf(chartIndex)) {
    return undefined
  }
  const current = sources.currentContext(chartIndex)
  const chart = sources.chart(chartIndex)
  // The context was captured by the caller and the chart may have moved on since, so it is
  // compared with a fresh one, interval included.
  if (!current || !sameChartContext(current, context, { withInterval: true })) return undefined
  // The controller is asked as well, since the results below are read from it. Both sides are
  // normalized, so two spellings of one timeframe count as equal.
  if (!chart || normalizeTimeframe(chart.getTimeframe()) !== normalizeTimeframe(context.interval)) return undefined

  const tools = sources.toolStates()
  const open = new Set(tools.filter(({ state }) => state === 'open').map(({ tool }) => tool))
  // An empty array from the callback adds nothing, so skipped, empty and failed builders leave no
  // gap, and the results keep the order of the table.
  const results = RESULT_BUILDERS.flatMap(({ tool, build }) => {
    // An entry that names no tool runs whatever is open.
    if (tool && !open.has(tool)) return []
    try {
      return build({ context, chart, sources }) ?? []
    } catch (error) {
      // The other results are still worth sending.
      log.warn(`The results of ${tool ?? 'the patterns'} could not be described`, error)
      return []
    }
  })
  const { chartId, instrumentId, interval } = context
  // The time becomes a whole number that is not negative. The results may be an empty list, and
  // the snapshot is still returned with its tool states.
  return { chartId, instrumentId, interval, capturedAtMs: Math.max(0, Math.round(sources.now())), tools, results }
}

interface Subject {
  context: AgentChartContext
  chart: ChartController
  sources: ClientResearchSources
}

/** In the order in which the results are sent. Patterns go along without their tool. */
const RESULT_BUILDERS: { tool?: string; build: (subject: Subject) => ClientResearchResult | undefined }[] = [
  {
    build({ chart }) {
      const bars = barsOf(chart)
      // The comparison counts as 1 or 0. With 120 bars of which the last is forming, 119 are
      // closed; without any bars the result is 0.
      const closedCount = bars.length - Number(bars.last?._factState === 'forming')
      return patternsResearchSnapshot(bars, { closedCount, priceDecimals: chart.getContext().priceDecimals })
    },
  },
  {
    tool: 'CHANLUN',
    build({ chart }) {
      const result = chart.getChanLunResult()
      // The parameters serve to label the result, so missing ones become an empty object and the
      // snapshot function falls back to its defaults.
      return result ? chanlunResearchSnapshot(result, barsOf(chart), chart.getChanLunParams() ?? {}) : undefined
    },
  },
  {
    tool: 'SMC',
    build({ chart }) {
      const result = chart.getSMCResult()
      return result ? smcResearchSnapshot(result, barsOf(chart)) : undefined
    },
  },
  {
    tool: 'RESONANCE',
    build({ context, sources }) {
      const snapshot = sources.resonance(context.chartId)
      if (!snapshot) return undefined
      // The default applies when the snapshot names no timeframe, which then counts as that of the
      // chart. A missing identity key gets no such leniency: the check below fails.
      const { timeframe = context.interval, productIdentityKey } = snapshot
      const isOfChart =
        normalizeTimeframe(timeframe) === normalizeTimeframe(context.interval) &&
        !!productIdentityKey &&
        productIdentityKey === sources.seriesSymbolKey(context.chartId)
      // The panel store is separate from the chart and may still hold the vote of the previous
      // instrument or timeframe. Such a vote is left out.
      return isOfChart ? resonanceResearchSnapshot(snapshot) : undefined
    },
  },
  {
    tool: 'DIVERGENCE_PANEL',
    build({ context, chart, sources }) {
      const records = sources.divergence(context.chartId)
      // An empty list still produces a result with no items. Undefined means that the records are
      // not there, and nothing is sent.
      return records && divergenceResearchSnapshot(records, barsOf(chart))
    },
  },
  {
    tool: 'DOW_THEORY',
    build({ chart }) {
      const result = chart.getDowTheoryResult()
      return result ? dowTheoryResearchSnapshot(result, barsOf(chart)) : undefined
    },
  },
  {
    tool: 'VOLUME_PROFILE',
    build({ context: { visibleFromMs, visibleToMs }, chart }) {
      const { volumeProfileParams, priceDecimals } = chart.getContext()
      // The visible range comes from the caller's context and not from the viewport, so the
      // profile covers what was on view when that context was taken.
      const range = { fromMs: visibleFromMs, toMs: visibleToMs }
      return volumeProfileResearchSnapshot(barsOf(chart), range, volumeProfileParams, priceDecimals)
    },
  },
  {
    tool: 'MAIN_FORCE',
    build({ chart }) {
      // The chart has its own switch for this analysis. When it is off, the result is not even
      // asked for.
      const result = chart.getShowMainForce() ? chart.getMainForceResult() : null
      return result ? mainForceResearchSnapshot(result, barsOf(chart)) : undefined
    },
  },
]

/**
 * Returns the whole series and not just the visible part. Records that hold bar indexes count on
 * this, because they are looked up by position in these columns.
 */
function barsOf(chart: ChartController) {
  return chart.getViewport().getAllCandles()
}
