import { buildCacheKey, cacheScope, isFresh, type CachedResult } from '#chart/indicators/engine/cacheKey.ts'
import { computeCandleSignature } from '#chart/indicators/engine/computeCandleSignature.ts'
import { indicatorEngine, type IndicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { packBars, unpackBars } from './packedBars.ts'
import { WorkerSlot, type BarsSnapshot, type JobOutcome, type PoolWorker, type WorkerJob } from './WorkerSlot.ts'

const MAX_CACHE_SIZE = 100
const MIN_WORKERS = 2
const MAX_WORKERS = 4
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

interface QueuedJob extends WorkerJob {
  signal: AbortSignal | undefined
  finish: (outcome: JobOutcome) => void
}

const log = createLogger('IndicatorWorkerPool')

/** Computes indicators beside the page's thread. Whatever happens to the workers, every answer arrives. */
export class IndicatorWorkerPool extends Owner {
  private readonly workers: WorkerSlot[] = []
  private queue: QueuedJob[] = []
  /** Jobs that wait or run; those with equal bars share one snapshot. */
  private readonly pending = new Set<WorkerJob>()
  private readonly cache = new LruMap<string, CachedResult>(MAX_CACHE_SIZE)
  private readonly fallbackEngine: IndicatorEngine
  private requestCounter = 0

  constructor(options: IndicatorWorkerPoolOptions) {
    super()
    this.fallbackEngine = options.fallbackEngine ?? indicatorEngine
    this.own(() => this.failWaitingJobs('IndicatorWorkerPool destroyed'))
    this.initWorkers(options)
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
        this.failWaitingJobs('aborted', (job) => job.signal === signal)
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
  }

  /** Ends the workers. Unfinished jobs, and all later ones, are computed on this thread. */
  destroy(): void {
    this.dispose()
  }

  private initWorkers({ createWorker, cores, answerTimeoutMs = ANSWER_TIMEOUT_MS }: IndicatorWorkerPoolOptions): void {
    // One processor is left to the page.
    const count = clamp((cores || ASSUMED_CORES) - 1, MIN_WORKERS, MAX_WORKERS)
    const slotOptions = { createWorker, answerTimeoutMs, onFree: () => this.dispatch() }
    try {
      while (this.workers.length < count) this.workers.push(this.own(new WorkerSlot(createWorker(), slotOptions)))
    } catch (error) {
      log.warn('Indicator Worker 创建失败，跳过该 Worker:', error)
    }
  }

  private async calculate(job: IndicatorJob, signature: string, signal?: AbortSignal): Promise<IndicatorResult> {
    const { type, params, candles, symbol } = job
    const key = buildCacheKey(type, params, cacheScope(candles, symbol))
    const cached = this.cache.get(key)
    if (cached && isFresh(cached, candles, signature)) return cached.result

    const candleCount = candles.length
    const result = this.hasAvailableWorkers()
      ? await this.calculateInWorker(
          { type, params: structuredClone(params), symbol, bars: this.snapshot(candles, signature) },
          signal,
        )
      : this.fallbackEngine.calculate(type, candles, params, symbol, signature)
    this.cache.set(key, { candleCount, signature, result })
    return result
  }

  private async calculateInWorker(job: WorkerJob, signal: AbortSignal | undefined): Promise<IndicatorResult> {
    this.pending.add(job)
    const outcome = await new Promise<JobOutcome>((finish) => {
      this.queue.push({ ...job, signal, finish })
      this.dispatch()
    })
    this.pending.delete(job)
    if (outcome.success) return outcome.result

    signal?.throwIfAborted()
    log.warn('Worker 计算失败，降级主线程:', outcome.error)
    const { packed, candleCount, signature } = job.bars
    return this.fallbackEngine.calculate(job.type, unpackBars(packed, candleCount), job.params, job.symbol, signature)
  }

  private snapshot(candles: BarColumns, signature: string): BarsSnapshot {
    for (const { bars } of this.pending) if (bars.signature === signature) return bars
    return { packed: packBars(candles), candleCount: candles.length, signature }
  }

  private hasAvailableWorkers(): boolean {
    return this.workers.some((slot) => !slot.isRetired)
  }

  private dispatch(): void {
    if (!this.hasAvailableWorkers()) return this.failWaitingJobs('No indicator worker is left')
    const idle = this.workers.filter((slot) => !slot.isBusy && !slot.isRetired).sort((a, b) => a.load - b.load)
    for (const slot of idle) {
      // A job that cannot be posted leaves its slot idle, and no reply will come to wake the rest of the queue.
      while (!slot.isBusy && this.queue.length > 0) {
        const job = this.queue.shift()!
        slot.run(`${Date.now()}-${++this.requestCounter}`, job, job.finish)
      }
    }
  }

  private failWaitingJobs(error: string, matches: (job: QueuedJob) => boolean = () => true): void {
    const failed = this.queue.filter(matches)
    this.queue = this.queue.filter((job) => !matches(job))
    for (const job of failed) job.finish({ success: false, error })
  }
}
