import { useSyncExternalStore } from 'react'
import { create } from 'zustand'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { BacktestWindow } from '#pine/backtest/backtestRanges.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import type { RunBars } from '#scripts/run/RunBars.ts'
import { onUserChange } from '#scripts/studio/EditorSnapshot.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { isBacktestCurrent, isRunCurrent, type RunRequest } from './RunRequest.ts'

/** A backtest with all that it takes to run it again: the request's `code` and `settings`, and the bars. */
interface StudioBacktest {
  request: RunRequest
  window: BacktestWindow
  bars: RunBars
  report: BacktestReport
  scriptResult: PineScriptResult
}

export interface StudioRuns {
  /** The last of each kind that the user started. The runs that only keep the chart up to date change neither. */
  lastBacktest: StudioBacktest | undefined
  /** The dates that the user has chosen in the last backtest's report. Until then it shows the whole run. */
  reportWindow: BacktestWindow | undefined
  lastIndicatorRun: { request: RunRequest; lastBarTime: number; scriptResult: PineScriptResult } | undefined
  hasFailed: boolean
  /** False until the script in the editor has been run with settings that the user has seen. */
  hasConfirmedSettings: boolean
}

const NO_RUNS: StudioRuns = {
  lastBacktest: undefined,
  reportWindow: undefined,
  lastIndicatorRun: undefined,
  hasFailed: false,
  hasConfirmedSettings: false,
}

/** Beside those of the last results: of the run under way, and of the user's run whose result is on the chart. */
export const requestsInUse: { active?: RunRequest | undefined; drawn?: RunRequest | undefined } = {}

export const useStudioRunStore = create(() => NO_RUNS)

onUserNamespaceChange(forgetRuns)
onStartFresh(forgetRuns)

export function useCurrentBacktestResult(): BacktestReport | undefined {
  return useStudioRunStore((state) => state.lastBacktest?.report)
}

/** Whether the last run of this kind saw bars of a replayed instrument that its replay has not reached. */
export function useIsRunAheadOfReplay(kind: 'strategy' | 'indicator'): boolean {
  const runs = useStudioRunStore()
  const { symbol = null } = (kind === 'strategy' ? runs.lastBacktest?.report : runs.lastIndicatorRun?.request) ?? {}
  const lastBarTime =
    kind === 'strategy' ? runs.lastBacktest?.report.candles.time.at(-1) : runs.lastIndicatorRun?.lastBarTime
  return useAppStore((state) => isReplayed(state, symbol) && (lastBarTime ?? -Infinity) > state.replayCursorTime!)
}

export function useIsBacktestOutdated(): boolean {
  const run = useStudioRunStore((state) => state.lastBacktest)
  const shown = useStudioRunStore((state) => state.reportWindow)
  return useSyncExternalStore(onRunInputsChange, () => !!run && !isBacktestCurrent(run.request, run.window, shown))
}

export function useIsIndicatorRunOutdated(): boolean {
  const request = useStudioRunStore((state) => state.lastIndicatorRun?.request)
  const scriptId = useScriptStore((state) => state.currentScriptId)
  return useSyncExternalStore(onRunInputsChange, () => !!request && !isRunCurrent({ ...request, scriptId }))
}

/** The listener runs whenever a `RunRequest` that is captured now may differ from the one before. */
export function onRunInputsChange(listener: () => void): Release {
  return releaseAll(
    useScriptStore.subscribe(listener),
    useAppStore.subscribe(listener),
    useChartPreferencesStore.subscribe(listener),
    onUserChange(listener),
  )
}

/**
 * Saving under a new name changes the title that the text declares, which no result depends on. Call it before the editor
 * holds the renamed script.
 */
export function keepRunsOfRenamedScript(code: string, renamed: Pick<RunRequest, 'code' | 'scriptId'>): void {
  const { lastBacktest, lastIndicatorRun } = useStudioRunStore.getState()
  // In place, since a run under way hands its request on to its result.
  for (const request of [requestsInUse.active, requestsInUse.drawn, lastBacktest?.request, lastIndicatorRun?.request])
    if (request?.code === code) Object.assign(request, renamed)
}

function forgetRuns(): void {
  useStudioRunStore.setState(NO_RUNS)
}
