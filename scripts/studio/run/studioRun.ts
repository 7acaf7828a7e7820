/**
 * The studio's one run at a time, from the check of the text to the drawing and the report. A run is given up as soon
 * as its script, its user or its chart changes, so nothing that it computes can appear under another name.
 */
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { ScriptLogLine } from '#scripts/library/store/runSlice.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { isSameUser } from '#scripts/studio/EditorSnapshot.ts'
import { BusyWorkRegistry } from '#services/BusyWorkRegistry.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { executeScript, type Execution } from './executeScript.ts'
import { captureChart, captureRunRequest, isRunCurrent, type RunRequest } from './RunRequest.ts'
import { clearStudioDrawing, drawOnChart } from './studioChart.ts'
import { onRunInputsChange, useStudioRunStore } from './studioRunStore.ts'

const BUSY_REASON = 'script-run'

export interface RunOutcome {
  state: 'succeeded' | 'failed' | 'busy' | 'stale' | 'cancelled'
  message?: string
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
/** The request of the user's run whose result is on the chart. */
let drawn: RunRequest | undefined

onStartFresh(() => {
  stopRun()
  drawn = undefined
})

export function isRunActive(): boolean {
  return active !== undefined
}

/** Runs the editor's script on the main chart with the stored settings. Never rejects. */
export function runEditorScript(): Promise<RunOutcome> {
  if (active && !active.isRedraw) return Promise.resolve({ state: 'busy' })
  stopRun()
  useScriptStore.setState({ isRunning: true })
  BusyWorkRegistry.register(BUSY_REASON, t('scriptStudio.run.busyWork'))
  return start(captureRunRequest(), { isRedraw: false })
}

/** Runs the drawn script again on what the chart shows now, with the settings that its report names. */
export function redrawScript(expectedSourceHash: string): Promise<RunOutcome> {
  if (active) return Promise.resolve({ state: 'busy' })
  // A script that has been saved since is still the same script.
  const request = drawn && { ...drawn, ...captureChart(), scriptId: useScriptStore.getState().currentScriptId }
  if (!request || sha256Hex(request.code) !== expectedSourceHash || !isRunCurrent(request))
    return Promise.resolve({ state: 'stale' })
  return start(request, { isRedraw: true })
}

export function stopRun(): void {
  if (active) finish(active, { state: 'cancelled', message: t('scriptStudio.run.stopped') })
}

function start(request: RunRequest, { isRedraw }: Pick<ActiveRun, 'isRedraw'>): Promise<RunOutcome> {
  return new Promise((resolve) => {
    const stopWatching = onRunInputsChange(() => {
      if (!isRunCurrent(request)) finish(run, { state: 'stale', message: t('scriptStudio.run.stale') })
    })
    const run: ActiveRun = { request, isRedraw, controller: new AbortController(), stopWatching, resolve }
    active = run
    const addLog = (lines: ScriptLogLine[]) => {
      if (active === run && !isRedraw) useScriptStore.getState().addOutputLog(...lines)
    }
    executeScript(request, run.controller.signal, addLog)
      .then((execution) => active === run && deliver(run, execution))
      .catch((error: unknown) => {
        log.error('The run failed.', error)
        finish(run, { state: 'failed', message: messageOf(error) })
      })
  })
}

function deliver(run: ActiveRun, { drawing, results, failure, conclude }: Execution): void {
  const { request, isRedraw } = run
  const receipt = drawing && drawOnChart(request, drawing.output, drawing.sourceKnowledge)
  if (!isRedraw) {
    if (results) useStudioRunStore.setState(results)
    if (drawing) drawn = request
    else if (results) clearStudioDrawing()
    if (drawing && receipt?.state !== 'applied')
      useScriptStore
        .getState()
        .addOutputLog({ level: 'warn', message: t('scriptStudio.run.notDrawn'), category: 'lifecycle' })
    conclude?.()
  }
  finish(run, failure === undefined ? { state: 'succeeded' } : { state: 'failed', message: failure })
}

/** Ends a run at once. Its worker is told to stop, and whatever it still answers is dropped. */
function finish(run: ActiveRun, outcome: RunOutcome): void {
  if (active !== run) return
  active = undefined
  run.stopWatching()
  run.controller.abort()
  if (!run.isRedraw) report(run.request, outcome)
  run.resolve(outcome)
  eventBus.emit('script:run-outcome', outcome)
}

function report(request: RunRequest, { state, message }: RunOutcome): void {
  BusyWorkRegistry.unregister(BUSY_REASON)
  useScriptStore.setState({ isRunning: false })
  // The log belongs to the next user by now.
  if (!isSameUser(request)) return
  useStudioRunStore.setState({ hasFailed: state === 'failed' })
  if (!message) return
  const level = state === 'failed' ? 'error' : 'info'
  useScriptStore.getState().addOutputLog({ level, message, category: 'lifecycle' })
  if (state === 'failed') notify.error(message)
}
