// The only sender of steps. One request runs at a time, so that each names the bars and the round that the page really
// has, and orders arrive as they were given.
import { delay } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type { DrillCommand } from '#packages/core/training/DrillCommand.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { MAX_STEP_COMMANDS, type DrillAdvance, type DrillStepResult } from '#packages/core/wire/drills.ts'
import { drillApi } from './drillApi.ts'
import { applyDrillView, drillViewStore, mergeDrillStepDelta } from './drillViewStore.ts'

const MAX_BUSY_RETRIES = 5
const DEFAULT_RETRY_DELAY_MS = SECOND_MS

interface QueueEntry {
  commands: readonly DrillCommand[]
  /** Such an entry travels alone. */
  advance?: DrillAdvance
  answer: (result: DrillStepResult | undefined) => void
}

type CodeHandler = (code: string) => void

const log = createLogger('drillQueue')

let entries: QueueEntry[] = []
let isFlushing = false
let idleWaiters: (() => void)[] = []
let onSyncError: CodeHandler | null = null
let onBusy: CodeHandler | null = null
let leaving: Promise<unknown> = Promise.resolve()

onStartFresh(() => {
  dropWaiting()
  onSyncError = onBusy = null
})

/** Resolves with nothing when the commands were dropped or have failed, which the sync-error handler is told. */
export function sendDrillCommands(commands: readonly DrillCommand[]): Promise<DrillStepResult | undefined> {
  return append({ commands })
}

/** For a command that the page has already applied to its own run. */
export function queueDrillCommand(command: DrillCommand): void {
  void append({ commands: [command] })
}

export function advanceDrill(
  count: number,
  options: Omit<DrillAdvance, 'count'> = {},
): Promise<DrillStepResult | undefined> {
  return append({ commands: [], advance: { count, ...options } })
}

export function isDrillQueueBusy(): boolean {
  return isFlushing
}

export function waitDrillQueueIdle(): Promise<void> {
  return isFlushing ? new Promise((resolve) => idleWaiters.push(resolve)) : Promise.resolve()
}

/** Called when commands were lost, with the reason. */
export function setDrillSyncErrorHandler(handler: CodeHandler | null): void {
  onSyncError = handler
}

/** Called before each wait for a busy service. */
export function setDrillBusyHandler(handler: CodeHandler | null): void {
  onBusy = handler
}

/** Reads the session anew. The service's run replaces the page's. */
export async function resyncDrillSession(): Promise<TrainingRun | null> {
  const { chartId, view } = drillViewStore.getState()
  if (!chartId || !view) return null
  const state = await drillApi.state(view.id)
  return isShown(chartId, view.id) ? applyDrillView(chartId, state, { fresh: true }) : null
}

/** Ends a question that the user has left, even while the page closes. */
export function finishLeftQuestion(sessionId: string): void {
  leaving = drillApi
    .finish(sessionId, 'manual', { keepalive: true })
    .catch((failure) => log.info('The question stays open, and the next start goes on with it.', failure))
}

/** Until then, the service may still call the question that was left an unfinished one. */
export function waitForLeftQuestion(): Promise<unknown> {
  return leaving
}

export function applyDrillStepResult(chartId: string, result: DrillStepResult): TrainingRun | null {
  const session = mergeDrillStepDelta(result)
  return session && applyDrillView(chartId, session, { hasRecord: result.record !== undefined })
}

export function drillErrorCode(failure: unknown): string {
  if (!(failure instanceof HttpError)) return 'drill_failed'
  return failure.isNetworkError ? 'network' : failure.code
}

export function drillRetryDelay(failure: unknown): number {
  return (failure instanceof HttpError && failure.retryAfterMs) || DEFAULT_RETRY_DELAY_MS
}

interface BusyRetryOptions {
  onBusy: () => void
  /** When this no longer holds, nobody waits for the answer any more. */
  isCurrent: () => boolean
}

/** Repeats a call while the service says that the session is busy. */
export async function retryWhileBusy<Answer>(
  call: () => Promise<Answer>,
  { onBusy: notice, isCurrent }: BusyRetryOptions,
): Promise<Answer> {
  for (let retries = 0; ; retries++) {
    try {
      return await call()
    } catch (failure) {
      if (drillErrorCode(failure) !== 'drill_runtime_busy' || retries === MAX_BUSY_RETRIES) throw failure
      notice()
      await delay(drillRetryDelay(failure))
      if (!isCurrent()) throw failure
    }
  }
}

function append(entry: Omit<QueueEntry, 'answer'>): Promise<DrillStepResult | undefined> {
  return new Promise((answer) => {
    entries.push({ ...entry, answer })
    void flushDrillCommandQueue()
  })
}

async function flushDrillCommandQueue(): Promise<void> {
  if (isFlushing) return
  isFlushing = true
  while (entries.length > 0) {
    const { chartId, view } = drillViewStore.getState()
    if (chartId && view?.status === 'active') await sendBatch(chartId, view.id, takeBatch())
    else dropWaiting()
  }
  isFlushing = false
  const waiters = idleWaiters
  idleWaiters = []
  for (const resolve of waiters) resolve()
}

function takeBatch(): QueueEntry[] {
  const [first, ...others] = entries
  let commandCount = first!.commands.length
  let size = 1
  if (!first!.advance) {
    for (const { commands, advance } of others) {
      commandCount += commands.length
      if (advance || commandCount > MAX_STEP_COMMANDS) break
      size++
    }
  }
  return entries.splice(0, size)
}

async function sendBatch(chartId: string, sessionId: string, batch: QueueEntry[]): Promise<void> {
  const answer = (result?: DrillStepResult) => batch.forEach((entry) => entry.answer(result))
  const isCurrent = () => isShown(chartId, sessionId)
  const { bars, view } = drillViewStore.getState()
  const commands = batch.flatMap((entry) => entry.commands)
  const { advance } = batch[0]!
  const options = { response: 'delta', ...(advance && { advance }) } as const
  const expectedRound = view!.rounds.length + 1
  const step = () => drillApi.step(sessionId, commands, bars.length, expectedRound, null, options)
  try {
    const result = await retryWhileBusy(step, { onBusy: () => onBusy?.('drill_runtime_busy'), isCurrent })
    if (!isCurrent()) return answer()
    const run = applyDrillStepResult(chartId, result)
    if (run && !result.rejected) return answer(result)
    answer()
    fail(run ? 'drill_rejected' : 'drill_bars_gap')
  } catch (failure) {
    answer()
    if (isCurrent()) fail(drillErrorCode(failure))
  }
}

/** What waits was ordered in the belief that everything before it had been done. */
function fail(code: string): void {
  dropWaiting()
  onSyncError?.(code)
}

function dropWaiting(): void {
  for (const { answer } of entries.splice(0)) answer(undefined)
}

function isShown(chartId: string, sessionId: string): boolean {
  const shown = drillViewStore.getState()
  return shown.chartId === chartId && shown.view?.id === sessionId
}
