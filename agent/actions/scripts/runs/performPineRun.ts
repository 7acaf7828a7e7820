import { isTurnUsableUnderReplay } from '#agent/asking/charts/agentChartState.ts'
import type { KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { PineRun } from '#packages/core/agent/actions/scriptActions.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { readChartBars } from '#scripts/studio/run/studioChart.ts'
import type { StudioScript } from '#scripts/studio/studioCommands.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartTimeframeOf, followedStock } from '#state/workspace/symbols/chartSlots.ts'

interface OrderedRun {
  turn: ActionTurn
  script: StudioScript
  run: Pick<PineRun, 'sourceSha256' | 'target' | 'mode'>
  objectId: string
  signal: AbortSignal
}

const log = createLogger('AgentScripts')

/** Runs a script for an answer. It never rejects: however the run ends, the service learns of it. */
export async function performPineRun({
  turn,
  script,
  run,
  objectId,
  signal,
}: OrderedRun): Promise<KitOutcome<undefined>> {
  const { context } = turn
  if (!isTurnUsableUnderReplay(context)) return { errorCode: 'replay_unavailable' }
  const chart = context && shownChartOf(context)
  if (!chart) return { errorCode: 'chart_unavailable' }
  try {
    if (run.target === 'sandbox') {
      const { runPineSandbox } = await import('./runPineSandbox.ts')
      const pineRun = await runPineSandbox({ ...run, ...chart, code: script.code, signal })
      return { objectIds: [objectId], pineRun }
    }
    const { editorRunResult, isRunActive, runInEditor } = await import('./studioRuns.ts')
    if (isRunActive()) return { errorCode: 'editor_busy' }
    const outcome = await runInEditor(turn, script, run.sourceSha256, signal)
    const pineRun = editorRunResult(outcome, run, normalizeTimeframe(chart.timeframe))
    if (pineRun) return { objectIds: [objectId], pineRun }
    const codes = { busy: 'editor_busy', stale: 'chart_changed' } as Partial<Record<string, string>>
    return { errorCode: codes[outcome.status] ?? 'run_cancelled' }
  } catch (failure) {
    if (signal.aborted) return { errorCode: 'run_cancelled' }
    // The user has kept what the editor held.
    if (isAbortError(failure)) return { cancelled: true }
    log.warn('A script could not be run', failure)
    return { errorCode: 'run_interrupted' }
  }
}

/** The turn's chart. Undefined when it shows something else by now. */
function shownChartOf({ chartId, instrumentId, interval }: NonNullable<ActionTurn['context']>) {
  const workspace = useAppStore.getState()
  const chartIndex = Number(chartId.slice('chart-'.length))
  const shown = chartSeriesOf(workspace, chartIndex)
  const symbol = followedStock(workspace, chartIndex)
  const isSame = shown?.instrumentId === instrumentId && shown.interval === normalizeTimeframe(interval)
  if (!isSame || !symbol || !chartSyncManager.controllerOf(chartId)) return undefined
  const series = { symbol, timeframe: chartTimeframeOf(workspace, chartIndex) }
  return { ...series, chart: readChartBars(chartIndex, series) }
}
