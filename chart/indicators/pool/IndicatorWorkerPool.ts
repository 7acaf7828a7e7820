import { buildCacheKey, cacheScope, isFresh, type CachedResult } from '#chart/indicators/engine/cacheKey.ts'
import { computeCandleSignature } from '#chart/indicators/engine/computeCandleSignature.ts'
import { indicatorEngine, type IndicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { packBars, unpackBars } from '#packages/core/bars/packedBars.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { LOAD_TIMEOUT_MS, WorkerPool } from '#packages/core/workers/WorkerPool.ts'
import type { JobOutcome, PoolWorker, WorkerJob } from '#packages/core/workers/WorkerSlot.ts'
import { HELD_SERIES_COUNT, type IndicatorWorkerMessage, type PackedIndicatorRequest } from './workerMessages.ts'

const MAX_CACHE_SIZE = 100
const MIN_WORKERS = 2
const MAX_WORKERS = 4
const MAX_WORKER_ERRORS = 3
const ASSUMED_CORES = 4
const ANSWER_TIMEOUT_MS = 30_000

export interface IndicatorJob {
  type: string
  params: IndicatorParams
  candles: BarColumns
  /** Names the bars in the caches; normally the instrument code. */
  symbol?: string
  /** `computeCandleSignature` of the bars, if the caller has it already. */
  signature?: string
}

export interface IndicatorWorkerPoolOptions {
  createWorker: () => PoolWorker
  /** Logical processors, as far as the platform tells. */
  cores?: number
  answerTimeoutMs?: number
  /** Computes on this thread what no worker could. */
  fallbackEngine?: IndicatorEngine
}

/** A copy of the bars as they were when a job was submitted. The caller's bars change with the next tick. */
interface BarsSnapshot {
  packed: Float64Array
  candleCount: number
  signature: string
}

interface PackedJob extends Pick<IndicatorJob, 'type' | 'params' | 'symbol'> {
  bars: BarsSnapshot
}

interface QueuedJob extends WorkerJob<IndicatorWorkerMessage> {
  signal: AbortSignal | undefined
}

const log = createLogger('IndicatorWorkerPool')

/**
 * Computes indicators in a `WorkerPool` and caches the results. A job that fails there, for whatever reason, is
 * computed on the page's thread instead, so every caller gets a result.
 *
 * Bars are sent to a worker only once: the pool tracks which series each worker holds, and names them by signature.
 */
export class IndicatorWorkerPool extends Owner {
  private readonly workers: WorkerPool<IndicatorWorkerMessage, QueuedJob>
  /** Jobs that wait or run; those with equal bars share one snapshot. */
  private readonly pending = new Set<PackedJob>()
  /** For each worker, the signatures of the bars that it is sure to hold. */
  private readonly heldBars = new WeakMap<PoolWorker, LruMap<string, true>>()
  private readonly cache = new LruMap<string, CachedResult>(MAX_CACHE_SIZE)
  private readonly fallbackEngine: IndicatorEngine
  /** Outlives its jobs, because each step of a slider asks about the same bars again. */
  private lastSnapshot: BarsSnapshot | undefined
  private requestCounter = 0

  constructor(options: IndicatorWorkerPoolOptions) {
    super()
    this.fallbackEngine = options.fallbackEngine ?? indicatorEngine
    this.workers = this.own(initWorkers(options))
  }

  /** Rejects only when the calculator fails on this thread too. */
  calculateAsync(
    type: string,
    params: IndicatorParams,
    candles: BarColumns,
    symbol?: string,
    signature = computeCandleSignature(candles),
  ): Promise<IndicatorResult> {
    return this.calculate({ type, params, candles, symbol }, signature)
  }

  /** The results in the order of the jobs. An abort drops the jobs that still wait and rejects with its reason. */
  async calculateBatch(jobs: readonly IndicatorJob[], signal?: AbortSignal): Promise<IndicatorResult[]> {
    signal?.throwIfAborted()
    const signatures = new Map<BarColumns, string>()
    const results = jobs.map((job) => {
      const signature = job.signature ?? signatures.get(job.candles) ?? computeCandleSignature(job.candles)
      signatures.set(job.candles, signature)
      return this.calculate(job, signature, signal)
    })
    if (!signal) return Promise.all(results)

    return new Promise((resolve, reject) => {
      const abort = () => {
        this.workers.cancel((job) => job.signal === signal)
        reject(signal.reason)
      }
      signal.addEventListener('abort', abort)
      Promise.all(results)
        .then(resolve, reject)
        .finally(() => signal.removeEventListener('abort', abort))
    })
  }

  clearCache(): void {
    this.cache.clear()
    this.lastSnapshot = undefined
  }

  /** Ends the workers. Unfinished jobs, and all later ones, are computed on this thread. */
  destroy(): void {
    this.dispose()
  }

  private async calculate(job: IndicatorJob, signature: string, signal?: AbortSignal): Promise<IndicatorResult> {
    const { type, params, candles, symbol } = job
    const key = buildCacheKey(type, params, cacheScope(candles, symbol))
    const cached = this.cache.get(key)
    if (cached && isFresh(cached, candles, signature)) return cached.result

    const candleCount = candles.length
    const result = this.workers.isAvailable
      ? await this.calculateInWorker(
          { type, params: structuredClone(params), symbol, bars: this.snapshot(candles, signature) },
          signal,
        )
      : this.fallbackEngine.calculate(type, candles, params, symbol, signature)
    this.cache.set(key, { candleCount, signature, result })
    return result
  }

  private async calculateInWorker(job: PackedJob, signal: AbortSignal | undefined): Promise<IndicatorResult> {
    this.pending.add(job)
    const outcome = await this.submit(job, signal)
    this.pending.delete(job)
    if (outcome.ok && outcome.reply.success) return outcome.reply.result

    signal?.throwIfAborted()
    log.warn('Worker 计算失败，降级主线程:', describeFailure(outcome))
    const { packed, candleCount, signature } = job.bars
    return this.fallbackEngine.calculate(job.type, unpackBars(packed, candleCount), job.params, job.symbol, signature)
  }

  private snapshot(candles: BarColumns, signature: string): BarsSnapshot {
    for (const { bars } of this.pending) if (bars.signature === signature) return bars
    if (this.lastSnapshot?.signature === signature) return this.lastSnapshot
    return (this.lastSnapshot = { packed: packBars(candles), candleCount: candles.length, signature })
  }

  private submit(job: PackedJob, signal: AbortSignal | undefined): Promise<JobOutcome<IndicatorWorkerMessage>> {
    const { type, params, symbol } = job
    const { packed, candleCount, signature } = job.bars
    const id = `${Date.now()}-${++this.requestCounter}`
    let heldBars: LruMap<string, true> | undefined
    return new Promise((resolve) => {
      this.workers.submit({
        requestId: id,
        signal,
        createRequest: (worker): PackedIndicatorRequest => {
          heldBars = this.heldBars.get(worker) ?? new LruMap(HELD_SERIES_COUNT)
          this.heldBars.set(worker, heldBars)
          const packedCandles = heldBars.get(signature) ? undefined : packed
          heldBars.set(signature, true)
          return { id, type, packedCandles, candleCount, params, symbol, signature }
        },
        finish: (outcome) => {
          // After a failure the worker may lack the bars: it may have refused them, or never received them.
          if (!outcome.ok || !outcome.reply.success) heldBars?.clear()
          resolve(outcome)
        },
      })
    })
  }
}

function initWorkers({ createWorker, cores, answerTimeoutMs = ANSWER_TIMEOUT_MS }: IndicatorWorkerPoolOptions) {
  return new WorkerPool<IndicatorWorkerMessage, QueuedJob>({
    createWorker,
    // One processor is left to the page.
    workerCount: clamp((cores || ASSUMED_CORES) - 1, MIN_WORKERS, MAX_WORKERS),
    requestIdOf: (reply) => reply.id,
    answerTimeoutMs,
    loadTimeoutMs: LOAD_TIMEOUT_MS,
    timeoutCountsAsCrash: true,
    spreadsLoad: true,
    mayReplace: (crashes) => crashes.inSlot < MAX_WORKER_ERRORS,
    onCrash: (message) => log.error('Indicator Worker 异常:', message),
    onCreateFailure: (error, moment) =>
      log.warn(moment === 'start' ? 'Indicator Worker 创建失败，跳过该 Worker:' : 'Worker 重建失败:', error),
  })
}

function describeFailure(outcome: JobOutcome<IndicatorWorkerMessage>): string | undefined {
  if (outcome.ok) return 'error' in outcome.reply ? outcome.reply.error : undefined
  switch (outcome.reason) {
    case 'crashed':
      return `Worker crashed: ${outcome.message || 'unknown error'}`
    case 'timedOut':
      return 'Worker crashed: no answer'
    case 'notPosted':
      return outcome.message
    case 'destroyed':
      return 'IndicatorWorkerPool destroyed'
    case 'noWorker':
    case 'cancelled':
      return 'No indicator worker took the job'
  }
}
