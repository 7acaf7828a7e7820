// The studio's dealings with the main chart: reading its bars, and drawing a result on it.
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { chartSeriesKnowledge, type SeriesKnowledge } from '#chart/host/scripts/chartSeriesKnowledge.ts'
import type { ScriptApplyReceipt, ScriptRunOutput } from '#chart/host/scripts/scriptCommands.ts'
import { getResearchCandles } from '#market-data/charts/research/useResearchCandles.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'
import { detectScriptKind, readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { STUDIO_CHART_INDEX, type RunRequest } from './RunRequest.ts'

/** A run that follows a change of instrument waits this long for the chart's new bars. */
const CHART_WAIT_MS = 10_000
const CHART_POLL_MS = 50

export interface ChartBars {
  /** A view of columns that change in place. In a replay they are the revealed ones. */
  bars: BarColumns
  /** What the service was asked for when it sent the bars. Just after a change it is not yet the chosen one. */
  adjustment?: Adjustment
  knowledge: SeriesKnowledge
  isLastBarForming: boolean
  /** In a replay, the time of the last bar that has closed there. */
  replayedUntil?: number
}

type ChartSeries = Pick<RunRequest, 'symbol' | 'timeframe'>

let requestCount = 0

/** Where there is room for one chart only, the studio's would not exist while another one is active. */
export function showStudioChart(): void {
  useAppStore.getState().bringChartIntoView(STUDIO_CHART_INDEX)
}

/** Resolves to undefined when the chart gets no bars of the series in time, or the signal aborts. */
export async function waitForChartBars(series: ChartSeries, signal?: AbortSignal): Promise<ChartBars | undefined> {
  showStudioChart()
  for (let waitedMs = 0; waitedMs < CHART_WAIT_MS && !signal?.aborted; waitedMs += CHART_POLL_MS) {
    const shown = readChartBars(series)
    if (shown) return shown
    await new Promise((resolve) => setTimeout(resolve, CHART_POLL_MS))
  }
  return undefined
}

/** Returns the chart's answer, or undefined when no chart is listening. */
export function drawOnChart(request: RunRequest, output: ScriptRunOutput, sourceKnowledge: SeriesKnowledge | null) {
  const { code, scriptId, identity } = request
  const number = ++requestCount
  let receipt: ScriptApplyReceipt | undefined
  eventBus.emit('script:result', {
    chartIndex: STUDIO_CHART_INDEX,
    output,
    script: { kind: detectScriptKind(code), title: readScriptDeclarationTitle(code) ?? undefined },
    sourceKnowledge,
    request: {
      requestId: `studio-${number}`,
      sourceHash: sha256Hex(code),
      sourceCode: code,
      scriptId,
      identity,
      target: { chartId: chartIdOf(STUDIO_CHART_INDEX) },
      isCurrent: () => number === requestCount,
      reply: (answer) => (receipt = answer),
    },
  })
  return receipt
}

function readChartBars({ symbol, timeframe }: ChartSeries): ChartBars | undefined {
  const context = chartSyncManager.controllerOf(chartIdOf(STUDIO_CHART_INDEX))?.getContext()
  const knowledge = chartSeriesKnowledge(STUDIO_CHART_INDEX)
  if (!symbol || !knowledge || context?.currentSymbolCode !== symbol.code || knowledge.timeframe !== timeframe)
    return undefined
  const bars = sliceBars(context.viewport.getAllCandles(), 0, lastKnownIndex(context.viewport) + 1)
  const { phase, time } = knowledge
  const { partialTail } = getResearchCandles(chartIdOf(STUDIO_CHART_INDEX))
  return {
    bars,
    adjustment: chartSnapshotStore.getSession(chartIdOf(STUDIO_CHART_INDEX)).marketAuthority?.requestedAdjustment,
    knowledge,
    isLastBarForming: phase === 'live' && barCloseTime(symbol, timeframe, time) > Date.now(),
    // The service would send the bar whole, with the prices that the replay has not shown yet.
    ...(phase === 'replay' && { replayedUntil: partialTail ? (bars.time.at(-2) ?? time - 1) : time }),
  }
}
