// The studio's one run at a time, from the check of the text to the drawing and the report. A run is given up as soon
// as its script, its user or its chart changes, so nothing that it computes can appear under another name.
import { readText, t, type PageText } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import type { ScriptRunOutcome, ScriptRunTarget } from '#chart/host/scripts/scriptCommands.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { PineDiagnostic, PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { ScriptLogLine } from '#scripts/library/store/runSlice.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { isSameUser } from '#scripts/studio/EditorSnapshot.ts'
import { BusyWorkRegistry } from '#services/BusyWorkRegistry.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { agentAdjustmentOf, chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { errorLineOf, executeScript, type Execution, type ExecutionData } from './executeScript.ts'
import { captureChart, captureRunRequest, isRunCurrent, STUDIO_CHART_INDEX, type RunRequest } from './RunRequest.ts'
import { drawOnChart } from './studioChart.ts'
import { onRunInputsChange, requestsInUse, useStudioRunStore } from './studioRunStore.ts'

const BUSY_REASON = 'script-run'

export interface RunOutcome extends ScriptRunOutcome {
  result?: PineScriptResult
  executionData?: ExecutionData
  backtestResult?: BacktestReport
}

/** A run that somebody else than the user has prepared is refused when the studio or the chart has changed since. */
export interface RunOptions {
  /** The SHA-256 of the editor's text. */
  expectedSourceHash?: string
  expectedTarget?: Omit<ScriptRunTarget, 'symbolCode'>
  /** What the run has in place of the stored settings and range. */
  repeats?: Required<Pick<RunRequest, 'settings' | 'exactWindow'>>
}

interface ActiveRun {
  request: RunRequest
  /** It only brings the chart's drawing up to date, and the user is told nothing of it. */
  isRedraw: boolean
  controller: AbortController
  stopWatching: Release
  resolve: (outcome: RunOutcome) => void
}

const log = createLogger('ScriptStudio')

let active: ActiveRun | undefined
let finishedRuns = 0

onStartFresh(() => {
  stopRun()
  requestsInUse.drawn = undefined
})

/** A redraw makes way for a run. */
export function isRunActive(): boolean {
  return active !== undefined && !active.isRedraw
}

/** Runs the editor's script on the main chart, with the stored settings unless it repeats a run. Never rejects. */
export function runEditorScript({ expectedSourceHash, expectedTarget, repeats }: RunOptions = {}): Promise<RunOutcome> {
  if (active && !active.isRedraw) return Promise.resolve({ status: 'busy' })
  const request = { ...captureRunRequest(), ...repeats }
  const isExpected =
    (expectedSourceHash === undefined || expectedSourceHash === sha256Hex(request.code)) &&
    (expectedTarget === undefined || isSameTarget(expectedTarget, runTargetOf(request)))
  if (!isExpected) return Promise.resolve({ status: 'stale', message: t('scriptStudio.run.stale') })
  stopRun()
  useScriptStore.setState({ isRunning: true })
  BusyWorkRegistry.register(BUSY_REASON, t('scriptStudio.run.busyWork'))
  return start(request, { isRedraw: false })
}

/** Runs the drawn script again on what the chart shows now, with the settings that its report names. */
export function redrawScript(expectedSourceHash: string): Promise<RunOutcome> {
  if (active) return Promise.resolve({ status: 'busy' })
  const { drawn } = requestsInUse
  // A script that has been saved since is still the same script.
  const request = drawn && { ...drawn, ...captureChart(), scriptId: useScriptStore.getState().currentScriptId }
  if (!request || sha256Hex(request.code) !== expectedSourceHash || !isRunCurrent(request))
    return Promise.resolve({ status: 'stale' })
  return start(request, { isRedraw: true })
}

/** Draws the last run on a main chart that was built anew, as after the intraday view. */
export async function redrawLastRun(): Promise<void> {
  const { drawn } = requestsInUse
  if (drawn) await redrawScript(sha256Hex(drawn.code))
}

export function clearStudioDrawing(): void {
  requestsInUse.drawn = undefined
  eventBus.emit('script:clear', { chartIndex: STUDIO_CHART_INDEX })
}

export function stopRun(): void {
  if (active) finish(active, { status: 'cancelled' }, () => t('scriptStudio.run.stopped'))
}

function start(request: RunRequest, { isRedraw }: Pick<ActiveRun, 'isRedraw'>): Promise<RunOutcome> {
  return new Promise((resolve) => {
    const stopWatching = onRunInputsChange(() => {
      if (!isRunCurrent(request)) finish(run, { status: 'stale' }, () => t('scriptStudio.run.stale'))
    })
    const run: ActiveRun = { request, isRedraw, controller: new AbortController(), stopWatching, resolve }
    active = run
    requestsInUse.active = request
    const addLog = (lines: ScriptLogLine[]) => {
      if (active === run && !isRedraw) useScriptStore.getState().addOutputLog(...lines)
    }
    executeScript(request, run.controller.signal, addLog)
      .then((execution) => active === run && deliver(run, execution))
      .catch((error: unknown) => {
        log.error('The run failed.', error)
        finish(run, { status: 'failed' }, messageOf(error))
      })
  })
}

function deliver(run: ActiveRun, execution: Execution): void {
  const { request, isRedraw } = run
  const { drawing, results, failure, errors, scriptResult, executionData, conclude } = execution
  const canvasReceipt = drawing && drawOnChart(request, drawing.output, drawing.sourceKnowledge)
  if (!isRedraw) {
    if (results) useStudioRunStore.setState(results)
    if (drawing) requestsInUse.drawn = request
    else if (results) clearStudioDrawing()
    if (drawing && canvasReceipt?.state !== 'applied')
      useScriptStore
        .getState()
        .addOutputLog({ level: 'warn', message: () => t('scriptStudio.run.notDrawn'), category: 'lifecycle' })
    conclude?.()
  }
  const outcome: RunOutcome = withoutUndefined({
    status: failure === undefined ? 'succeeded' : 'failed',
    errors,
    result: scriptResult,
    executionData,
    backtestResult: results?.lastBacktest?.report,
    outputDispatched: drawing !== undefined,
    canvasReceipt,
  })
  finish(run, outcome, failure)
}

/**
 * Ends a run at once. Its worker is told to stop, and whatever it still answers is dropped. `reason` is an error of the
 * script, or a text for the user.
 */
function finish(run: ActiveRun, ending: Omit<RunOutcome, 'message'>, reason?: PageText | PineDiagnostic): void {
  if (active !== run) return
  const { request, isRedraw, controller, stopWatching, resolve } = run
  active = requestsInUse.active = undefined
  stopWatching()
  controller.abort()
  const line = typeof reason === 'object' ? errorLineOf(reason, request.code) : reason ? { message: reason } : undefined
  const outcome = withoutUndefined({
    ...ending,
    message: line && readText(line.message),
    sourceHash: sha256Hex(request.code),
    target: runTargetOf(request),
  })
  if (!isRedraw) report(request, outcome, line)
  resolve(outcome)
  const { identity, context, code: sourceCode } = request
  eventBus.emit('script:run-outcome', {
    sequence: ++finishedRuns,
    identity: { userId: identity.userId, identityGeneration: context.generation },
    sourceCode,
    outcome,
  })
}

/** `line` tells why the run has ended, if not by itself. */
function report(
  request: RunRequest,
  { status, message }: RunOutcome,
  line: Pick<ScriptLogLine, 'message'> | undefined,
): void {
  BusyWorkRegistry.unregister(BUSY_REASON)
  useScriptStore.setState({ isRunning: false })
  // The log belongs to the next user by now.
  if (!isSameUser(request)) return
  useStudioRunStore.setState({ hasFailed: status === 'failed' })
  if (!message || !line) return
  const level = status === 'failed' ? 'error' : 'info'
  useScriptStore.getState().addOutputLog({ level, ...line, category: 'lifecycle' })
  if (status === 'failed') notify.error(message)
  // The log isn't always in view, and nothing else would tell why there is no report.
  if (status === 'stale') notify.warning(message)
}

function runTargetOf({ symbol, timeframe }: Pick<RunRequest, 'symbol' | 'timeframe'>): ScriptRunTarget | undefined {
  const instrumentId =
    symbol &&
    (lowerText(symbol.instrumentId) || chartSeriesOf(useAppStore.getState(), STUDIO_CHART_INDEX)?.instrumentId)
  if (!instrumentId) return undefined
  return {
    chartId: chartIdOf(STUDIO_CHART_INDEX),
    instrumentId,
    timeframe,
    chartAdjustment: agentAdjustmentOf(symbol, timeframe),
    symbolCode: symbol.code,
  }
}

function isSameTarget(
  expected: NonNullable<RunOptions['expectedTarget']>,
  target: ScriptRunTarget | undefined,
): boolean {
  return (
    target !== undefined &&
    expected.chartId === target.chartId &&
    expected.instrumentId === target.instrumentId &&
    normalizeTimeframe(expected.timeframe) === normalizeTimeframe(target.timeframe) &&
    expected.chartAdjustment === target.chartAdjustment
  )
}
