import { t } from '#app/i18n/i18n.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { ScriptRunOptions } from './pool/prepareScriptExecutionConfig.ts'
import type { ScriptLanguage } from './pool/scriptMessages.ts'
import { getScriptWorkerPool } from './pool/ScriptWorkerPool.ts'

/** A waiting task is thrown out by the next of its type, whoever sent it. So tasks should wait in their pools instead. */
const DEFAULT_MAX_CONCURRENCY = 256
const DEFAULT_TIMEOUT_MS = 120_000
const PRIORITY_RANKS = { low: 0, normal: 1, high: 2 }

/** Each type of task with its input and output. Whoever registers an executor adds its row by declaration merging. */
interface ComputeTaskTypes {
  script: {
    input: { language: ScriptLanguage; code: string; candles: BarColumns; config?: ScriptRunOptions }
    output: PineScriptResult
  }
  analysis: { input: { analysisType: string; payload: unknown }; output: unknown }
}

type TaskType = keyof ComputeTaskTypes
type ReportProgress = (progress: unknown) => void

export interface ComputeTask<Type extends TaskType = TaskType> {
  /** Unique among the tasks that wait or run. */
  id: string
  type: Type
  input: ComputeTaskTypes[Type]['input']
  priority: keyof typeof PRIORITY_RANKS
  /** Milliseconds from the task's start. */
  timeout?: number
  onProgress?: ReportProgress
}

export interface ComputeTaskResult<Type extends TaskType = TaskType> {
  taskId: string
  status: 'completed' | 'failed' | 'cancelled' | 'timeout'
  output?: ComputeTaskTypes[Type]['output']
  /** Absent for a completed task, and for one that was cancelled while it waited. */
  error?: string
  elapsedMs: number
}

export interface ComputeTaskExecutor<Type extends TaskType = TaskType> {
  execute(
    input: ComputeTaskTypes[Type]['input'],
    signal: AbortSignal,
    onProgress: ReportProgress,
  ): Promise<ComputeTaskTypes[Type]['output']>
  /** Called after a running task was cancelled or timed out. */
  cleanup?(taskId: string): void
}

type Outcome = Pick<ComputeTaskResult, 'status' | 'output' | 'error'>

interface Entry {
  task: ComputeTask
  resolve: (result: ComputeTaskResult) => void
  controller: AbortController
  started?: { atMs: number; timer: ReturnType<typeof setTimeout> }
}

const log = createLogger('ComputeTaskScheduler')

let pageScheduler: ComputeTaskScheduler | undefined
onStartFresh(() => {
  pageScheduler?.destroy()
  pageScheduler = undefined
})

export function getComputeTaskScheduler(): ComputeTaskScheduler {
  if (!pageScheduler) {
    pageScheduler = new ComputeTaskScheduler()
    pageScheduler.registerExecutor('script', { execute: executeScriptTask })
    pageScheduler.registerExecutor('analysis', { execute: executeAnalysisTask })
  }
  return pageScheduler
}

/**
 * The page's queue for heavy work. It hands each task to the executor of its type, runs only so many at once, and
 * gives each a time-out and an abort signal. The promise of a task never rejects: every outcome is a result.
 */
export class ComputeTaskScheduler {
  private readonly maxConcurrency: number
  private readonly defaultTimeout: number
  private readonly executors = new Map<TaskType, ComputeTaskExecutor>()
  private readonly running = new Set<Entry>()
  private readonly metrics = { submitted: 0, completed: 0, failed: 0, cancelled: 0, timedOut: 0 }
  private queue: Entry[] = []

  constructor({ maxConcurrency = DEFAULT_MAX_CONCURRENCY, defaultTimeout = DEFAULT_TIMEOUT_MS } = {}) {
    this.maxConcurrency = maxConcurrency
    this.defaultTimeout = defaultTimeout
  }

  registerExecutor<Type extends TaskType>(type: Type, executor: ComputeTaskExecutor<Type>): void {
    this.executors.set(type, executor)
  }

  /** When a place is free, the executor is called before this returns. A task replaces the waiting ones of its type. */
  submit<Type extends TaskType>(task: ComputeTask<Type>): Promise<ComputeTaskResult<Type>> {
    this.metrics.submitted++
    this.cancelWaiting((other) => other.type === task.type)
    return new Promise((resolve) => {
      this.queue.push({ task, resolve: resolve as Entry['resolve'], controller: new AbortController() })
      this.queue.sort((a, b) => PRIORITY_RANKS[b.task.priority] - PRIORITY_RANKS[a.task.priority])
      this.dispatch()
    })
  }

  /** A running task's result follows when its executor has given up. */
  cancel(taskId: string): boolean {
    return this.cancelWhere((task) => task.id === taskId) > 0
  }

  /** Returns how many tasks were cancelled. */
  cancelAll(type?: TaskType): number {
    return this.cancelWhere((task) => !type || task.type === type)
  }

  getMetrics() {
    return { ...this.metrics }
  }

  getQueueSize(): number {
    return this.queue.length
  }

  /** Counts the tasks that wait or run. */
  getPendingTasks(type?: TaskType): number {
    return [...this.queue, ...this.running].filter(({ task }) => !type || task.type === type).length
  }

  destroy(): void {
    this.cancelAll()
    this.executors.clear()
  }

  private cancelWhere(matches: (task: ComputeTask) => boolean): number {
    const waitingCount = this.cancelWaiting(matches)
    const running = [...this.running].filter(({ task }) => matches(task))
    for (const { controller } of running) controller.abort()
    return waitingCount + running.length
  }

  private cancelWaiting(matches: (task: ComputeTask) => boolean): number {
    const cancelled = this.queue.filter(({ task }) => matches(task))
    this.queue = this.queue.filter(({ task }) => !matches(task))
    for (const entry of cancelled) this.finish(entry, { status: 'cancelled' })
    return cancelled.length
  }

  private dispatch(): void {
    while (this.running.size < this.maxConcurrency && this.queue.length > 0) {
      const entry = this.queue.shift()!
      const { type } = entry.task
      const executor = this.executors.get(type)
      if (executor) void this.run(entry, executor)
      else this.finish(entry, { status: 'failed', error: t('sweepUi.compute.unknownTaskType', { type }) })
    }
  }

  private async run(entry: Entry, executor: ComputeTaskExecutor): Promise<void> {
    const { task, controller } = entry
    const ms = task.timeout ?? this.defaultTimeout
    const timer = setTimeout(() => {
      controller.abort()
      this.endRun(entry, executor, { status: 'timeout', error: t('sweepUi.compute.timeout', { ms }) })
    }, ms)
    entry.started = { atMs: performance.now(), timer }
    this.running.add(entry)
    try {
      const output = await executor.execute(task.input, controller.signal, (progress) => task.onProgress?.(progress))
      this.endRun(entry, executor, { status: 'completed', output })
    } catch (failure) {
      const cancelled = { status: 'cancelled', error: t('scriptingUi.worker.cancelled') } as const
      this.endRun(
        entry,
        executor,
        controller.signal.aborted ? cancelled : { status: 'failed', error: messageOf(failure) },
      )
    }
  }

  /** Only the first outcome counts: an executor may still answer after its task has timed out. */
  private endRun(entry: Entry, executor: ComputeTaskExecutor, outcome: Outcome): void {
    if (!this.running.delete(entry)) return
    clearTimeout(entry.started?.timer)
    try {
      if (outcome.status === 'cancelled' || outcome.status === 'timeout') executor.cleanup?.(entry.task.id)
    } catch (failure) {
      log.warn(`The clean-up of ${entry.task.id} failed.`, messageOf(failure))
    }
    this.finish(entry, outcome)
    this.dispatch()
  }

  private finish(entry: Entry, outcome: Outcome): void {
    const { task, started } = entry
    const { status, error } = outcome
    if (status === 'failed' || status === 'timeout') log.warn(`The task ${task.id} failed.`, error)
    this.metrics[status === 'timeout' ? 'timedOut' : status]++
    entry.resolve({ taskId: task.id, ...outcome, elapsedMs: started ? performance.now() - started.atMs : 0 })
  }
}

async function executeScriptTask(
  { language, code, candles, config }: ComputeTaskTypes['script']['input'],
  signal: AbortSignal,
): Promise<PineScriptResult> {
  const pool = getScriptWorkerPool()
  const { requestId, promise } = pool.executeAsyncCancellable(language, code, candles, config)
  const stopListening = listen(signal, 'abort', () => pool.cancel(requestId))
  return promise.finally(stopListening)
}

async function executeAnalysisTask(
  { analysisType, payload }: ComputeTaskTypes['analysis']['input'],
  signal: AbortSignal,
): Promise<unknown> {
  const pool = (await import('./analysis/AnalysisWorkerPool.ts')).getAnalysisWorkerPool()
  if (!pool.isAvailable()) throw new Error(t('sweepUi.compute.analysisPoolUnavailable'))
  return pool.execute(analysisType, payload, { signal })
}
