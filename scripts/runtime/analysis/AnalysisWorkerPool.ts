/*
 * Queues analysis tasks and hands them to a small set of workers, with time-outs, cancellation,
 * replacement of broken workers, statistics and hooks. A submitted task goes into the queue,
 * `dispatch` puts it on an idle slot, and the worker's message, a fault, a time-out or a
 * cancellation brings it to `end`, which settles its promise. The queue and the `task` of each
 * slot are the shared state: a live task is in one of them, and it is taken out before it is
 * ended. Hooks run synchronously in the middle of these steps and may call the pool again, so the
 * order of the state changes matters.
 */
import { t } from '#app/i18n/i18n.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import type { PoolWorker } from '#packages/core/workers/WorkerSlot.ts'
import {
  AnalysisTally,
  AnalysisWorkerPoolError,
  type AnalysisFailure,
  type AnalysisHookRecords,
  type AnalysisTaskRequest,
  type AnalysisTaskResponse,
  type AnalysisWorkerPoolHooks,
  type QueuedRecord,
  type StartFacts,
} from './analysisTasks.ts'

const DEFAULT_TIMEOUT_MS = 30_000
const FALLBACK_WORKER_COUNT = 2
const MAX_WORKERS = 8
/**
 * Sets only the `retriable` flag on a failure, as advice to the caller. The pool itself does not
 * submit a task again.
 */
const RETRIABLE_CODES = ['worker_unavailable', 'queue_full', 'timeout', 'worker_crashed']

export interface AnalysisWorkerPoolOptions {
  workerFactory?: () => PoolWorker
  workerCount?: number
  defaultTimeoutMs?: number
  /** 0 means no limit. Running tasks don't count. */
  maxQueueSize?: number
  /**
   * Called synchronously. What a hook throws is logged and does not disturb the task.
   */
  hooks?: AnalysisWorkerPoolHooks
}

interface TaskOptions {
  /** Counted from the task's start on a worker. */
  timeoutMs?: number
  signal?: AbortSignal
  meta?: unknown
}

interface Task {
  record: QueuedRecord
  request: AnalysisTaskRequest
  resolve: (result: unknown) => void
  reject: (error: AnalysisWorkerPoolError) => void
  /**
   * Run once when the task ends: the abort listener, absent without a signal, and the timer added
   * at the start.
   */
  releases: (Release | undefined)[]
  /**
   * Unset while the task waits, which is how `end` knows that there is no execution time.
   */
  start?: StartFacts
  /**
   * Set once the worker has been asked to stop. The task still occupies its slot.
   */
  cancelReason?: string
}

interface AnalysisWorkerSlot {
  /** A restarted worker keeps it. */
  id: number
  worker: PoolWorker
  stopListening: Release
  task?: Task
}

/**
 * `end` tells these apart by which key is present, so a result of undefined still counts as
 * completed.
 */
type Outcome = { result: unknown } | { error: AnalysisFailure } | { cancelReason: string; details?: unknown }

const log = createLogger('AnalysisWorkerPool')

let pagePool: AnalysisWorkerPool | undefined
onStartFresh(() => {
  pagePool?.destroy()
  pagePool = undefined
})

/** The page's one pool. Only the first call's options count, and without a worker factory the pool is unavailable. */
export function getAnalysisWorkerPool(options?: AnalysisWorkerPoolOptions): AnalysisWorkerPool {
  return (pagePool ??= new AnalysisWorkerPool(options))
}

/**
 * Runs tasks in their order on workers of any kind, one task in each at a time. Unlike the pool of the scripts, it asks
 * a worker to give up a cancelled task, and replaces it only when it crashes, talks nonsense or runs out of time. Every
 * task ends exactly once.
 */
export class AnalysisWorkerPool {
  private readonly tally = new AnalysisTally()
  private slots: AnalysisWorkerSlot[] = []
  private readonly queue: Task[] = []
  /**
   * May equal the number of slots, or exceed it after slots were lost, so `dispatch` takes the
   * remainder before use.
   */
  private nextWorkerCursor = 0
  private requestCounter = 0
  private destroyed = false

  constructor(private readonly options: AnalysisWorkerPoolOptions = {}) {
    if (!options.workerFactory) {
      log.warn('AnalysisWorkerPool 未提供 workerFactory，池不可用')
      return
    }
    // With 12 cores this gives 6 workers, with 32 cores 16, which is cut to 8. One core or an
    // unknown number gives 0 and so the fallback of 2.
    const halfOfCores = Math.floor((globalThis.navigator?.hardwareConcurrency ?? 0) / 2)
    const count = clamp(wholeOr(options.workerCount, halfOfCores || FALLBACK_WORKER_COUNT), 1, MAX_WORKERS)
    // A failed creation yields an empty list that `flat` drops, so the pool may begin with fewer
    // workers, and a slot's id need not be its index.
    this.slots = Array.from({ length: count }, (_, id) => this.createWorkerSlot(id)).flat()
    if (this.isAvailable()) log.info(`Analysis Worker 池初始化完成：${this.slots.length} 个 Worker`)
    else log.warn('Analysis Worker 池初始化失败：无可用 Worker')
  }

  isAvailable(): boolean {
    return !this.destroyed && this.slots.length > 0
  }

  /** The promise rejects with an `AnalysisWorkerPoolError`. */
  submit(analysisType: string, payload: unknown, { signal, meta, ...options }: TaskOptions = {}) {
    const queuedAt = Date.now()
    // The counter keeps ids apart when tasks of one type are submitted within the same
    // millisecond.
    const requestId = `analysis-${analysisType}-${queuedAt}-${++this.requestCounter}`
    const timeoutMs = Math.max(
      1,
      wholeOr(options.timeoutMs, wholeOr(this.options.defaultTimeoutMs, DEFAULT_TIMEOUT_MS)),
    )
    const record = { requestId, analysisType, queuedAt, timeoutMs }
    const cancel = (reason?: string) => this.cancelTask(requestId, reason)
    const promise = new Promise<unknown>((resolve, reject) => {
      // A refused task is rejected before it is queued, so no hook hears of it and no statistic
      // counts it.
      const refusal = this.refusalOf(signal)
      if (refusal) return reject(new AnalysisWorkerPoolError(refusal, record))
      const request = { requestKind: 'task', requestId, analysisType, payload, timeoutMs, meta } as const
      const stopListening = signal && listen(signal, 'abort', () => cancel(t('renderUi.worker.cancelledByAbortSignal')))
      // The task is in the queue before the hook runs, so a hook can already cancel it by its id.
      this.queue.push({ record, request, resolve, reject, releases: [stopListening] })
      this.callHook('onTaskQueued', record)
      this.dispatch()
    })
    return { requestId, promise, cancel }
  }

  execute(analysisType: string, payload: unknown, options?: TaskOptions): Promise<unknown> {
    return this.submit(analysisType, payload, options).promise
  }

  /** Returns whether the task was found. A running one ends when its worker confirms, or when its time is up. */
  cancelTask(requestId: string, reason = t('renderUi.worker.cancelReasonDefault')): boolean {
    const position = this.queue.findIndex(({ record }) => record.requestId === requestId)
    if (position >= 0) {
      this.end(this.queue.splice(position, 1)[0]!, { cancelReason: reason })
      return true
    }
    const slot = this.slots.find(({ task }) => task?.record.requestId === requestId)
    if (!slot?.task) return false
    // A repeated cancellation keeps the first reason and sends no second message.
    if (slot.task.cancelReason !== undefined) return true
    // The slot stays busy, since the worker may still be computing. If its result arrives before
    // it gives up, the task completes normally.
    slot.task.cancelReason = reason
    try {
      slot.worker.postMessage({ requestKind: 'cancel', requestId, reason } satisfies AnalysisTaskRequest)
    } catch (error) {
      this.endRunning(slot, { cancelReason: reason, details: { postMessageError: messageOf(error) } })
      this.dispatch()
    }
    return true
  }

  getStats() {
    const busyWorkerCount = this.slots.filter(({ task }) => task).length
    // `pendingTaskCount` counts the running tasks. The waiting ones are in `queueLength`.
    const load = { busyWorkerCount, pendingTaskCount: busyWorkerCount, queueLength: this.queue.length }
    return { workerCount: this.slots.length, ...load, ...this.tally.read() }
  }

  destroy(): void {
    // Comes first, so that a hook called below can neither submit a task nor start one.
    this.destroyed = true
    this.failQueue(failure('pool_destroyed', t('renderUi.worker.destroyedQueueAborted')))
    for (const slot of this.slots.splice(0)) {
      this.endRunning(slot, { error: failure('pool_destroyed', t('renderUi.worker.destroyedRunningAborted')) })
      stopWorker(slot, 'terminate worker failed')
    }
  }

  private refusalOf(signal: AbortSignal | undefined): AnalysisFailure | undefined {
    const maxQueueSize = wholeOr(this.options.maxQueueSize, 0)
    // Tested before availability, because a destroyed pool is unavailable too and would otherwise
    // report the wrong code.
    if (this.destroyed) return failure('pool_destroyed', t('renderUi.worker.poolDestroyedSubmit'))
    if (!this.isAvailable()) return failure('worker_unavailable', t('renderUi.worker.workerUnavailable'))
    if (maxQueueSize > 0 && this.queue.length >= maxQueueSize) {
      return failure('queue_full', t('renderUi.worker.queueFull', { size: maxQueueSize }), { maxQueueSize })
    }
    return signal?.aborted ? failure('cancelled', t('renderUi.worker.cancelledBeforeEnqueue')) : undefined
  }

  /** Returns no slot when the factory fails. */
  private createWorkerSlot(id: number): AnalysisWorkerSlot[] {
    try {
      const worker = this.options.workerFactory!()
      // The listeners read `slot` only when an event arrives, after it has been assigned. They
      // hold this slot object and not its position, so a replacement gets listeners of its own.
      const crash = (message: string) => this.handleFault(slot, failure('worker_crashed', message, { workerId: id }))
      const stopListening = releaseAll(
        listen(worker, 'message', (event) => this.handleWorkerMessage(slot, (event as MessageEvent).data)),
        listen(worker, 'messageerror', () => crash(t('renderUi.worker.messageDeserializeFailed'))),
        listen(worker, 'error', (event) =>
          crash((event as ErrorEvent).message || t('renderUi.worker.workerRuntimeError')),
        ),
      )
      const slot: AnalysisWorkerSlot = { id, worker, stopListening }
      return [slot]
    } catch (error) {
      log.error(`创建 Analysis Worker 失败 [workerId=${id}]`, messageOf(error))
      return []
    }
  }

  /** Idle workers take turns, so that the load spreads. */
  private dispatch(): void {
    while (this.isAvailable() && this.queue.length > 0) {
      const cursor = this.nextWorkerCursor % this.slots.length
      // Looks from the cursor to the end and then from the start. With three slots and cursor 2
      // the order is 2, 0, 1. If 0 is the first idle one, the next search begins at 1.
      const slot = [...this.slots.slice(cursor), ...this.slots.slice(0, cursor)].find(({ task }) => !task)
      if (!slot) return
      this.nextWorkerCursor = this.slots.indexOf(slot) + 1
      this.startTaskOnWorker(this.queue.shift()!, slot)
    }
  }

  private startTaskOnWorker(task: Task, slot: AnalysisWorkerSlot): void {
    const { timeoutMs, queuedAt } = task.record
    const startedAt = Date.now()
    task.start = { workerId: slot.id, startedAt, queueWaitMs: Math.max(0, startedAt - queuedAt) }
    // Marks the slot busy before the hook below runs. Otherwise a task submitted by that hook
    // could be given the same worker.
    slot.task = task
    // The worker may still be busy with the task when time is up, so it is replaced rather than
    // reused. The limit itself is recorded as the execution time.
    const timer = setTimeout(() => {
      const error = failure('timeout', t('renderUi.worker.taskTimeout', { ms: timeoutMs }), { timeoutMs })
      this.endRunning(slot, { error }, { durationMs: timeoutMs })
      this.restartWorker(slot)
    }, timeoutMs)
    task.releases.push(() => clearTimeout(timer))
    this.tally.addTime('queueWait', task.start.queueWaitMs)
    this.callHook('onTaskStarted', { ...task.record, ...task.start })
    // `postMessage` throws when, for example, the payload contains a function, which cannot be
    // cloned. The task then fails here instead of waiting for its time-out.
    try {
      slot.worker.postMessage(task.request)
    } catch (error) {
      const details = { workerId: slot.id, reason: messageOf(error) }
      this.endRunning(slot, { error: failure('worker_unavailable', t('renderUi.worker.dispatchFailed'), details) })
      this.restartWorker(slot)
    }
  }

  private handleWorkerMessage(slot: AnalysisWorkerSlot, message: unknown): void {
    if (!isResponse(message)) {
      const details = { workerId: slot.id, rawType: typeof message }
      return this.handleFault(slot, failure('invalid_response', t('renderUi.worker.invalidResponse'), details))
    }
    if (message.responseKind === 'progress') return this.callHook('onTaskProgress', message)
    // Ignores an answer to a task that no longer occupies this slot, so it cannot settle the next
    // one.
    if (message.requestId !== slot.task?.record.requestId) return
    // The message also serves as the times: the worker's own `finishedAt` and `durationMs` win
    // over the pool's clock where present.
    this.endRunning(slot, outcomeOf(message, slot.task), message)
    this.dispatch()
  }

  private handleFault(slot: AnalysisWorkerSlot, error: AnalysisFailure): void {
    // Read before `endRunning` empties the slot. Both are undefined when an idle worker fails.
    const { requestId, analysisType } = slot.task?.record ?? {}
    this.endRunning(slot, { error })
    this.callHook('onWorkerError', { workerId: slot.id, message: error.message, requestId, analysisType })
    this.restartWorker(slot)
  }

  private restartWorker(slot: AnalysisWorkerSlot): void {
    const position = this.slots.indexOf(slot)
    // The slot is gone if a hook destroyed the pool in the meantime, and then no new worker may be
    // created.
    if (position < 0) return
    stopWorker(slot, `重启 Worker 时 terminate 失败 [workerId=${slot.id}]`)
    // The new worker takes the same position. If the factory fails, the slot disappears and the
    // pool goes on with fewer workers.
    this.slots.splice(position, 1, ...this.createWorkerSlot(slot.id))
    // A hook of the task that has just failed may have submitted another, which then went to the old worker.
    if (slot.task) this.endRunning(slot, { error: failure('worker_unavailable', t('renderUi.worker.dispatchFailed')) })
    // With no worker left nothing would ever take the waiting tasks, so they are failed at once.
    if (this.isAvailable()) this.dispatch()
    else this.failQueue(failure('worker_unavailable', t('renderUi.worker.allWorkersUnavailable')))
  }

  private failQueue(error: AnalysisFailure): void {
    // Empties the queue first, so a task that a hook submits during the loop is not part of this
    // batch.
    for (const task of this.queue.splice(0)) this.end(task, { error })
  }

  private endRunning(slot: AnalysisWorkerSlot, outcome: Outcome, times?: Partial<AnalysisTaskResponse>): void {
    const { task } = slot
    // Cleared before the task ends, so a second call finds nothing to end, and a hook that submits
    // a task finds the slot free.
    slot.task = undefined
    if (task) this.end(task, outcome, times)
  }

  private end(
    task: Task,
    outcome: Outcome,
    { finishedAt = Date.now(), durationMs }: Partial<AnalysisTaskResponse> = {},
  ) {
    const { record, start } = task
    const { counts } = this.tally
    // Done before hooks and promise, so neither the timer nor the abort signal can act on an ended
    // task.
    for (const release of task.releases) release?.()
    // Queued at 1000, started at 1400 and finished at 2000, a task has 600 ms of execution and
    // 1000 ms in total. A `durationMs` of 550 would replace the 600 but leave the total.
    const executionMs = start && Math.max(0, durationMs ?? finishedAt - start.startedAt)
    const ended = { ...record, ...start, finishedAt, executionMs, totalMs: Math.max(0, finishedAt - record.queuedAt) }
    this.tally.addTime('total', ended.totalMs)
    if (executionMs !== undefined) this.tally.addTime('execution', executionMs)

    if ('result' in outcome) {
      counts.completedTaskCount++
      this.callHook('onTaskCompleted', ended)
      task.resolve(outcome.result)
    } else if ('error' in outcome) {
      counts.failedTaskCount++
      // A time-out is counted twice, here and among the failures.
      if (outcome.error.code === 'timeout') counts.timedOutTaskCount++
      this.callHook('onTaskFailed', { ...ended, error: outcome.error })
      task.reject(new AnalysisWorkerPoolError(outcome.error, record))
    } else {
      counts.cancelledTaskCount++
      this.callHook('onTaskCancelled', { ...ended, cancelReason: outcome.cancelReason })
      task.reject(new AnalysisWorkerPoolError(failure('cancelled', outcome.cancelReason, outcome.details), record))
    }
  }

  private callHook<Hook extends keyof AnalysisHookRecords>(hook: Hook, record: AnalysisHookRecords[Hook]): void {
    try {
      this.options.hooks?.[hook]?.(record)
    } catch (error) {
      log.warn(`${hook} hook failed`, messageOf(error))
    }
  }
}

function isResponse(message: unknown): message is AnalysisTaskResponse {
  return isRecord(message) && typeof message['responseKind'] === 'string' && typeof message['requestId'] === 'string'
}

/**
 * A missing error still makes a failure. Any kind other than result and error ends as a
 * cancellation, whose reason is the worker's, else the one given to `cancelTask`, else the
 * default.
 */
function outcomeOf({ responseKind, result, error, reason }: AnalysisTaskResponse, task: Task): Outcome {
  if (responseKind === 'result') return { result }
  if (responseKind === 'error')
    return { error: error ?? failure('invalid_response', t('renderUi.worker.invalidResponse')) }
  return { cancelReason: reason ?? task.cancelReason ?? t('renderUi.worker.cancelReasonDefault') }
}

function failure(code: string, message: string, details?: unknown): AnalysisFailure {
  return { code, message, details, retriable: RETRIABLE_CODES.includes(code) }
}

function stopWorker({ worker, stopListening }: AnalysisWorkerSlot, failureLine: string): void {
  // Listening stops first, so nothing the old worker still sends can reach the pool. A failing
  // `terminate` is only logged, so that a restart or the destruction can go on.
  stopListening()
  try {
    worker.terminate()
  } catch (error) {
    log.warn(failureLine, messageOf(error))
  }
}

/**
 * Rounds down: 2.9 becomes 2, while NaN, infinity and undefined give the fallback. Zero and
 * negative numbers pass, so callers set their own lower limit.
 */
function wholeOr(value: number | undefined, fallback: number): number {
  return isFiniteNumber(value) ? Math.floor(value) : fallback
}
