// Runs a script in the studio, as its user would. Its code loads with the first run.
import { readText, t } from '#app/i18n/i18n.ts'
import { STUDIO_CHART_ID } from '#agent/actions/scripts/savedScripts.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { PineRun, PineRunResult } from '#packages/core/agent/actions/scriptActions.ts'
import { createAbortError, throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { isSameScriptCode } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { engineWarningsOf } from '#scripts/run/engineWarnings.ts'
import { loadScriptIntoStudio, type StudioScript } from '#scripts/studio/studioCommands.ts'
import { isRunActive, type RunOutcome } from '#scripts/studio/run/studioRun.ts'
import { whenScriptEditorOpen, type ScriptEditorController } from '#scripts/studio/scriptEditorController.ts'
import { useStudioRunStore } from '#scripts/studio/run/studioRunStore.ts'
import { captureAccountScope, isAccountScopeCurrent } from '#services/auth/accountScope.ts'
import { chartTimeframeOf, followedStock } from '#state/workspace/symbols/chartSlots.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import {
  backtestFiguresOf,
  cutNotes,
  describeScope,
  plotsOf,
  runErrorOf,
  runErrorsOf,
  statusOfErrors,
} from './runResult.ts'

export { isRunActive }

/** Thrown when the user keeps what the editor holds. */
export class EditorKept extends Error {
  override readonly name = 'AbortError'
}

/** Puts the script into the studio's editor, and shows it there. Asks before unsaved text is lost. */
export async function openInStudio(script: StudioScript, signal: AbortSignal): Promise<void> {
  const account = captureAccountScope()
  if (!account) throw new Error(t('chartAgent.pineLogic.loginFirst'))
  throwIfAborted(signal)
  if (isRunActive()) throw new Error(t('chartAgent.pineLogic.editorBusy'))
  const { currentCode, currentScriptId } = useScriptStore.getState()
  // A script of an answer may have been saved meanwhile, and would be opened as an unsaved copy of itself.
  const isOpen = currentScriptId !== null && isSameScriptCode(currentCode, script.code)
  const isLoaded = await loadScriptIntoStudio(isOpen ? { ...script, scriptId: currentScriptId } : script, {
    message: t('chartAgent.pineLogic.replaceConfirm'),
    confirmText: t('chartAgent.pineLogic.replaceConfirmButton'),
  })
  if (!isAccountScopeCurrent(account)) throw new Error(t('chartAgent.pineLogic.accountChanged'))
  if (!isLoaded) throw new EditorKept(t('chartAgent.pineLogic.keptOriginal'))
  if (signal.aborted) throw createAbortError(t('chartAgent.pineLogic.cancelled'))
  // A saved script that is open already keeps the edits that it has.
  if (!isSameScriptCode(useScriptStore.getState().currentCode, script.code)) {
    throw new Error(t('chartAgent.pineLogic.editorChanged'))
  }
}

/** Opens the script in the studio and runs it on the main chart. */
export async function runInEditor(
  { context }: Pick<ActionTurn, 'context'>,
  script: StudioScript,
  expectedSourceHash: string,
  signal: AbortSignal,
): Promise<RunOutcome> {
  if (context?.chartId !== STUDIO_CHART_ID) throw new Error(t('chartAgent.pineLogic.mainChartOnly'))
  await openInStudio(script, signal)
  // The settings are those of the studio, whose dialog would ask for them before the first run of a script.
  useStudioRunStore.setState({ hasConfirmedSettings: true })
  const { chartId, instrumentId, adjustment: chartAdjustment } = context
  const timeframe = chartTimeframeOf(useAppStore.getState(), 0)
  const studio = await openStudioController(signal)
  const stopListening = listen(signal, 'abort', () => studio.stop())
  try {
    return await studio.run({
      expectedSourceHash,
      expectedTarget: { chartId, instrumentId, timeframe, chartAdjustment },
    })
  } finally {
    stopListening()
  }
}

/** The studio has been told to open, which takes a moment. */
export async function openStudioController(signal: AbortSignal): Promise<ScriptEditorController> {
  const studio = await whenScriptEditorOpen(signal)
  if (!studio) throw new Error(t('chartAgent.pineLogic.editorOpenFailed'))
  return studio
}

/** What a run in the studio has shown. Undefined for one that has not come to an end. */
export function editorRunResult(
  { status, errors = [], message, result, executionData, backtestResult }: RunOutcome,
  { sourceSha256, mode }: Pick<PineRun, 'sourceSha256' | 'mode'>,
  interval: string,
): PineRunResult | undefined {
  if (status !== 'succeeded' && status !== 'failed') return undefined
  const told = runErrorsOf(errors)
  if (status === 'failed' && told.length === 0) {
    told.push(runErrorOf({ type: 'runtime', message: message ?? t('chartAgent.pineRun.unknownError') }))
  }
  return withoutUndefined({
    sourceSha256,
    mode,
    target: 'editor',
    interval: executionData?.timeframe ?? interval,
    barCount: executionData?.barCount ?? 0,
    status: statusOfErrors(told),
    errors: told,
    warnings: cutNotes([
      ...(executionData ? [describeScope(executionData, followedStock(useAppStore.getState(), 0))] : []),
      ...(backtestResult?.notices.map((notice) => readText(notice.message)) ?? []),
      ...(backtestResult?.warnings ?? []),
      // The notices of a backtest hold them already.
      ...(backtestResult ? [] : engineWarningsOf(result?.logs ?? []).map(readText)),
    ]),
    plots: result ? plotsOf(result) : [],
    backtest: backtestResult && backtestFiguresOf(backtestResult.metrics),
    adjustment: executionData?.adjustment,
  })
}
