import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { packBars } from '#packages/core/bars/packedBars.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { WorkerPool } from '#packages/core/workers/WorkerPool.ts'
import type { JobOutcome, PoolWorker, WorkerJob } from '#packages/core/workers/WorkerSlot.ts'
import {
  DEFAULT_SCOPE,
  unpackResult,
  type AdvancedIndicatorReply,
  type AdvancedIndicatorRequest,
  type AnalysisResult,
  type AnalysisTask,
  type AnalysisType,
} from './messages.ts'

const WORKER_COUNT = 3
const LOAD_FAILURE_LIMIT = 2 * WORKER_COUNT
/**
 * From when a worker begins. Whoever waits behind other charts has not failed: the page would then calculate by itself,
 * and stand still on the very machine that is busy already.
 */
const REQUEST_TIMEOUT_MS = 30_000
/** A worker holds the bars of this many charts. */
const MAX_HELD_SERIES = 16

const log = createLogger('AdvancedIndicatorWorkerPool')

interface SeriesMark {
  readonly generation: number
  readonly version: number
  readonly length: number
}

/** Bars that can tell what has changed. Within one `generation` only their tail does. A chart's bars fit. */
export interface TrackedBars extends BarColumns {
  mark(): SeriesMark
  firstChangedSince(mark: SeriesMark | undefined): number
}

interface Request {
  requestId: string
  scope: string
  indicatorType: AnalysisType
  resolve: (result: AnalysisResult) => void
  reject: (error: Error) => void
  onRefined: ((result: AnalysisResult) => void) | undefined
}

export class AdvancedIndicatorCancelled extends Error {
  override name = 'AdvancedIndicatorCancelled'

  constructor() {
    super('Advanced indicator request cancelled')
  }
}

export function isAdvancedIndicatorCancelled(error: unknown): boolean {
  return error instanceof AdvancedIndicatorCancelled
}

let pagePool: AdvancedIndicatorWorkerPool | undefined

onStartFresh(() => {
  pagePool?.destroy()
  pagePool = undefined
})

/** The page's one pool. The first call starts its workers. */
export function getAdvancedIndicatorWorkerPool(): AdvancedIndicatorWorkerPool {
  return (pagePool ??= new AdvancedIndicatorWorkerPool(createAdvancedIndicatorWorker))
}

function createAdvancedIndicatorWorker(): Worker {
  return new Worker(new URL('./advancedIndicator.worker.ts', import.meta.url), { type: 'module', name: 'analyses' })
}

/**
 * Runs the four analyses for all charts of a page. A scope names one chart: its newer request cancels its older one of
 * the same type. The pool never calculates on the page; when a request fails, that is the caller's choice.
 */
export class AdvancedIndicatorWorkerPool {
  private readonly workers: WorkerPool<AdvancedIndicatorReply, WorkerJob<AdvancedIndicatorReply>>
  private readonly pending = new Map<string, Request>()
  /** The answered requests that a refined result may still follow. */
  private readonly refinedPending = new Map<string, Request>()
  /** The bars that each worker holds, by worker and scope. */
  private readonly heldSeries = new WeakMap<PoolWorker, Map<string, { bars: WeakRef<TrackedBars>; mark: SeriesMark }>>()
  private readonly timelineHomes = new Map<string, PoolWorker>()
  private counter = 0

  constructor(createWorker: () => PoolWorker) {
    this.workers = new WorkerPool({
      createWorker,
      workerCount: WORKER_COUNT,
      requestIdOf: (reply) => (reply.type === 'refined' ? undefined : reply.requestId),
      answerTimeoutMs: REQUEST_TIMEOUT_MS,
      spreadsLoad: true,
      mayReplace: ({ loadFailures }) => loadFailures < LOAD_FAILURE_LIMIT,
      onOtherMessage: (reply) => this.deliverRefined(reply),
      onCrash: (message) => log.error(`AdvancedIndicatorWorker 异常，终止并重建: ${message}`),
      onCreateFailure: (error) => log.warn('AdvancedIndicatorWorker 创建失败:', error),
    })
    if (!this.isAvailable()) log.warn('所有 Worker 创建失败，将回退主线程')
  }

  /** Returns false once all workers have failed for good. */
  isAvailable(): boolean {
    return this.workers.isAvailable
  }

  /** The bars are read when a worker is free. `onRefined` is called at most once, after the promise has resolved. */
  dispatch(
    task: AnalysisTask,
    bars: TrackedBars,
    scope = DEFAULT_SCOPE,
    onRefined?: (result: AnalysisResult) => void,
  ): Promise<AnalysisResult> {
    if (!this.isAvailable()) return Promise.reject(new Error('Worker not available'))
    this.cancelScope(scope, task.type)
    const requestId = `adv-${++this.counter}`
    return new Promise((resolve, reject) => {
      const request = { requestId, scope, indicatorType: task.type, resolve, reject, onRefined }
      this.pending.set(requestId, request)
      let sentTo: PoolWorker | undefined
      this.workers.submit({
        requestId,
        waitsFor: task.type === 'chanlun' ? this.timelineHomes.get(scope) : undefined,
        createRequest: (worker): AdvancedIndicatorRequest => {
          sentTo = worker
          if (task.type === 'chanlun') this.timelineHomes.set(scope, worker)
          return { ...task, requestId, scope, ...this.packChangedBars(worker, scope, bars) }
        },
        finish: (outcome) => {
          // After a failure, nobody knows which of the bars the worker has taken in.
          if (sentTo && (!outcome.ok || outcome.reply.type === 'error')) this.heldSeries.get(sentTo)?.delete(scope)
          if (this.pending.has(requestId)) this.finish(request, outcome)
        },
      })
    })
  }

  /** A worker that has begun a cancelled request finishes it, and its reply is dropped. */
  cancelScope(scope: string, type?: AnalysisType): void {
    const matches = (request: Request) => request.scope === scope && (!type || request.indicatorType === type)
    for (const request of this.pending.values())
      if (matches(request)) this.fail(request, new AdvancedIndicatorCancelled())
    for (const request of this.refinedPending.values())
      if (matches(request)) this.refinedPending.delete(request.requestId)
  }

  destroy(): void {
    this.refinedPending.clear()
    this.workers.dispose()
  }

  private packChangedBars(worker: PoolWorker, scope: string, bars: TrackedBars) {
    const series = this.heldSeries.get(worker) ?? this.heldSeries.set(worker, new Map()).get(worker)!
    const held = series.get(scope)
    const keptBarCount = held?.bars.deref() === bars ? bars.firstChangedSince(held.mark) : 0
    series.delete(scope)
    series.set(scope, { bars: new WeakRef(bars), mark: bars.mark() })

    const forgetScope = series.size > MAX_HELD_SERIES ? series.keys().next().value : undefined
    if (forgetScope !== undefined) series.delete(forgetScope)
    return { candles: packBars(sliceBars(bars, keptBarCount, bars.length)), keptBarCount, forgetScope }
  }

  private finish(request: Request, outcome: JobOutcome<AdvancedIndicatorReply>): void {
    if (!outcome.ok) return this.fail(request, errorOf(request, outcome))
    const { reply } = outcome
    if (reply.type === 'error') return this.fail(request, new Error(reply.message || 'Worker calculation failed'))
    this.pending.delete(request.requestId)
    if (request.onRefined) this.refinedPending.set(request.requestId, request)
    request.resolve(unpackResult(reply.data))
  }

  private deliverRefined(reply: AdvancedIndicatorReply): void {
    const request = this.refinedPending.get(reply.requestId)
    if (!request || reply.type !== 'refined') return
    this.refinedPending.delete(reply.requestId)
    request.onRefined?.(unpackResult(reply.data))
  }

  private fail(request: Request, error: Error): void {
    this.pending.delete(request.requestId)
    request.reject(error)
    this.workers.cancel(({ requestId }) => requestId === request.requestId)
  }
}

function errorOf({ indicatorType, scope }: Request, outcome: JobOutcome<unknown> & { ok: false }): Error {
  switch (outcome.reason) {
    case 'crashed':
      return new Error(`Advanced indicator worker crashed: ${outcome.message || 'unknown error'}`)
    case 'notPosted':
      return new Error(outcome.message)
    case 'timedOut':
      return new Error(
        `Advanced indicator request timed out after ${REQUEST_TIMEOUT_MS / 1000}s: ${indicatorType} (scope=${scope})`,
      )
    case 'noWorker':
      log.warn('Worker 崩溃后重建失败（或脚本持续加载失败），将回退主线程')
      return new Error('Advanced indicator worker unavailable')
    case 'cancelled':
    case 'destroyed':
      return new AdvancedIndicatorCancelled()
  }
}
