/*
 * Carries out a script run for a turn, either in a sandbox on the chart's closed bars or in the
 * studio's editor, and reports it as an outcome. The chart is checked first, as both ways need it
 * to show what the turn was about. The code for each way is imported when it is needed, within the
 * try, so a failed load also ends as an error code.
 */
import { isTurnUsableUnderReplay } from '#agent/asking/charts/agentChartState.ts'
import type { KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { getResearchCandles } from '#market-data/charts/research/useResearchCandles.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { PineRun } from '#packages/core/agent/actions/scriptActions.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import type { StudioScript } from '#scripts/studio/studioCommands.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { followedStock } from '#state/workspace/symbols/chartSlots.ts'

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
    // The sandbox gets the bars collected above; the editor runs on its own chart and takes just
    // the interval from them, as a fallback.
    if (run.target === 'sandbox') {
      const { runPineSandbox } = await import('./runPineSandbox.ts')
      const pineRun = await runPineSandbox({ ...run, ...chart, source: script.code, signal })
      return { objectIds: [objectId], pineRun }
    }
    const { editorRunResult, isRunActive, runInEditor } = await import('./studioRuns.ts')
    // Asked before the script is opened, so a run in progress yields a code of its own.
    if (isRunActive()) return { errorCode: 'editor_busy' }
    const outcome = await runInEditor(turn, script, run.sourceSha256, signal)
    const pineRun = editorRunResult(outcome, run, chart.interval)
    if (pineRun) return { objectIds: [objectId], pineRun }
    // Reached when the studio's run has neither succeeded nor failed. A status other than these
    // two counts as cancelled.
    const codes = { busy: 'editor_busy', stale: 'chart_changed' } as Partial<Record<string, string>>
    return { errorCode: codes[outcome.status] ?? 'run_cancelled' }
  } catch (failure) {
    // Has to come before the check for an abort error, since a stopped run can throw one too and
    // would be taken for the user's choice to keep the editor's text.
    if (signal.aborted) return { errorCode: 'run_cancelled' }
    // The user has kept what the editor held.
    if (isAbortError(failure)) return { cancelled: true }
    log.warn('A script could not be run', failure)
    return { errorCode: 'run_interrupted' }
  }
}

/** The closed bars of the turn's chart. Undefined when it shows something else by now. */
function shownChartOf({ chartId, instrumentId, interval }: NonNullable<ActionTurn['context']>) {
  const workspace = useAppStore.getState()
  // The chart's id ends in its index: "chart-0" gives 0.
  const chartIndex = Number(chartId.slice('chart-'.length))
  const shown = chartSeriesOf(workspace, chartIndex)
  const symbol = followedStock(workspace, chartIndex)
  const viewport = chartSyncManager.controllerOf(chartId)?.getViewport()
  const isSame = shown?.instrumentId === instrumentId && shown.interval === normalizeTimeframe(interval)
  if (!isSame || !symbol || !viewport) return undefined
  const bars = viewport.getAllCandles()
  // Bars past the last known index are left out, as in a replay. A last index of 49 gives 50 bars.
  const known = Array.from({ length: lastKnownIndex(viewport) + 1 }, (_, index) => bars.at(index) as Candle)
  const { partialTail } = getResearchCandles(chartId)
  // Just the last known bar can still be open. It is dropped when the data has a partial tail or
  // its close time lies ahead; the bars before it are kept unchecked.
  const candles = known.filter(({ time }, index) => {
    return index < known.length - 1 || (!partialTail && barCloseTime(symbol, shown.interval, time) <= Date.now())
  })
  const adjustment = useChartPreferencesStore.getState().klineAdjust
  return { candles, symbol, interval: shown.interval, adjustment }
}
