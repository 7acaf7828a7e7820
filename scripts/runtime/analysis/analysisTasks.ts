// What an analysis pool exchanges with its workers, its callers and its observers. Times are in milliseconds.

export type AnalysisTaskRequest =
  | {
      /**
       * `requestKind` tells the two shapes apart, so test it before reading `payload` or `reason`.
       * A cancel names its task by `requestId` alone.
       */
      requestKind: 'task'
      requestId: string
      analysisType: string
      payload: unknown
      timeoutMs: number
      meta?: unknown
    }
  | { requestKind: 'cancel'; requestId: string; reason: string }

/**
 * A failure is held as plain fields. `AnalysisWorkerPoolError` turns them into a throwable error,
 * adding the ids of the task from its queued record.
 */
export interface AnalysisFailure {
  code: string
  message: string
  details?: unknown
  retriable?: boolean
  stack?: string
}

export interface AnalysisTaskResponse {
  /** "progress", "result" or "error". Any other kind confirms a cancellation. */
  responseKind: string
  requestId: string
  result?: unknown
  error?: AnalysisFailure
  reason?: string
  finishedAt?: number
  durationMs?: number
}

export interface QueuedRecord {
  requestId: string
  analysisType: string
  queuedAt: number
  timeoutMs: number
}

export interface StartFacts {
  workerId: number
  startedAt: number
  queueWaitMs: number
}

/** The facts of the start, and `executionMs`, are absent for a task that never ran. */
type EndedRecord = QueuedRecord & Partial<StartFacts> & { finishedAt: number; executionMs?: number; totalMs: number }

/**
 * Each key is a hook's name, and its type is the record which that hook gets.
 * `AnalysisWorkerPoolHooks` is derived from these keys, so a hook is added or renamed here alone.
 */
export interface AnalysisHookRecords {
  onTaskQueued: QueuedRecord
  onTaskStarted: QueuedRecord & StartFacts
  onTaskProgress: AnalysisTaskResponse
  onTaskCompleted: EndedRecord
  onTaskFailed: EndedRecord & { error: AnalysisFailure }
  onTaskCancelled: EndedRecord & { cancelReason: string }
  onWorkerError: { workerId: number; message: string; requestId?: string; analysisType?: string }
}

export type AnalysisWorkerPoolHooks = {
  [Hook in keyof AnalysisHookRecords]?: (record: AnalysisHookRecords[Hook]) => void
}

export class AnalysisWorkerPoolError extends Error {
  override readonly name = 'AnalysisWorkerPoolError'
  readonly code: string
  readonly requestId: string
  readonly analysisType: string
  readonly details: unknown
  readonly retriable: boolean

  constructor(failure: AnalysisFailure, task: QueuedRecord) {
    super(failure.message)
    this.code = failure.code
    this.requestId = task.requestId
    this.analysisType = task.analysisType
    this.details = failure.details
    this.retriable = failure.retriable ?? false
    // A stack that came with the failure replaces the one made here, which would show only where
    // this wrapper was built. An absent or empty one leaves the local trace.
    if (failure.stack) this.stack = failure.stack
  }
}

/** A pool's counters and mean times. */
export class AnalysisTally {
  /**
   * `readonly` fixes the object but not its numbers, which can be raised in place. `read` copies
   * them, so an earlier reading doesn't change later.
   */
  readonly counts = { completedTaskCount: 0, failedTaskCount: 0, cancelledTaskCount: 0, timedOutTaskCount: 0 }
  private readonly times = new Map<string, { sumMs: number; count: number }>()

  /**
   * Only a sum and a count are kept for each name. Times of 10 and 30 leave 40 and 2, from which
   * `read` gives a mean of 20.
   */
  addTime(name: 'queueWait' | 'execution' | 'total', ms: number): void {
    const { sumMs, count } = this.times.get(name) ?? { sumMs: 0, count: 0 }
    this.times.set(name, { sumMs: sumMs + ms, count: count + 1 })
  }

  read() {
    // A name without times yet gives 0 / 1, so its mean is 0 and not NaN.
    const meanOf = (name: string) => (this.times.get(name)?.sumMs ?? 0) / (this.times.get(name)?.count ?? 1)
    return {
      ...this.counts,
      averageQueueWaitMs: meanOf('queueWait'),
      averageExecutionMs: meanOf('execution'),
      averageTotalMs: meanOf('total'),
    }
  }
}
