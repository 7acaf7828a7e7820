import { LruMap } from '#packages/core/records/LruMap.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { HELD_SERIES_COUNT, type PackedIndicatorReply, type PackedIndicatorRequest } from './workerMessages.ts'

const MAX_WORKER_ERRORS = 3

export type PoolWorker = Pick<Worker, 'postMessage' | 'terminate' | 'addEventListener' | 'removeEventListener'>

/** The bars as they were when a job was asked for: the caller's own change with the next tick. */
export interface BarsSnapshot {
  packed: Float64Array
  candleCount: number
  signature: string
}

export interface WorkerJob {
  type: string
  params: IndicatorParams
  symbol: string | undefined
  bars: BarsSnapshot
}

export type JobOutcome = Extract<PackedIndicatorReply, { success: true }> | { success: false; error: string }

interface WorkerSlotOptions {
  createWorker: () => PoolWorker
  /** A worker that is killed raises no event. Silence for this long counts as a crash. */
  answerTimeoutMs: number
  /** The slot has become idle or has retired. */
  onFree: () => void
}

const log = createLogger('IndicatorWorkerPool')

/** One place in the pool. It runs one job at a time, replaces a crashed worker, and retires at the third crash. */
export class WorkerSlot extends Owner {
  /** The jobs it has ever been given. */
  load = 0

  private worker: PoolWorker
  private errorCount = 0
  private current: { requestId: string; finish: (outcome: JobOutcome) => void } | undefined
  private readonly connection = this.own(new Slot())
  private readonly watchdog = this.own(new Slot())
  /** Signatures of bars that the worker is sure to hold. */
  private readonly heldBars = new LruMap<string, true>(HELD_SERIES_COUNT)

  constructor(
    worker: PoolWorker,
    private readonly options: WorkerSlotOptions,
  ) {
    super()
    this.worker = this.setupWorkerHandlers(worker)
    this.own(() => this.finishJob({ success: false, error: 'IndicatorWorkerPool destroyed' }))
  }

  get isBusy(): boolean {
    return this.current !== undefined
  }

  get isRetired(): boolean {
    return this.errorCount >= MAX_WORKER_ERRORS || this.isDisposed
  }

  run(requestId: string, { type, params, symbol, bars }: WorkerJob, finish: (outcome: JobOutcome) => void): void {
    const { packed, candleCount, signature } = bars
    const packedCandles = this.heldBars.get(signature) ? undefined : packed
    this.heldBars.set(signature, true)
    this.load++
    this.current = { requestId, finish }
    const timer = setTimeout(() => this.handleCrash('no answer'), this.options.answerTimeoutMs)
    this.watchdog.set(() => clearTimeout(timer))
    const request: PackedIndicatorRequest = {
      id: requestId,
      type,
      packedCandles,
      candleCount,
      params,
      symbol,
      signature,
    }
    try {
      this.worker.postMessage(request)
    } catch (error) {
      this.finishJob({ success: false, error: String(error) })
    }
  }

  private setupWorkerHandlers(worker: PoolWorker): PoolWorker {
    const connection = new Owner()
    connection.own(() => worker.terminate())
    connection.own(
      listen(worker, 'message', ({ data }: MessageEvent<PackedIndicatorReply>) => this.handleMessage(data)),
    )
    connection.own(listen(worker, 'messageerror', () => this.handleCrash('unreadable reply')))
    connection.own(listen(worker, 'error', (event: ErrorEvent) => this.handleCrash(event.message)))
    this.connection.set(connection)
    return worker
  }

  private handleMessage(reply: PackedIndicatorReply): void {
    if (reply.id !== this.current?.requestId) return
    this.finishJob(reply)
    this.options.onFree()
  }

  /** A worker whose file cannot be loaded gives no message. */
  private handleCrash(message: string | undefined): void {
    log.error('Indicator Worker 异常:', message)
    this.errorCount++
    this.connection.clear()
    this.heldBars.clear()
    this.finishJob({ success: false, error: `Worker crashed: ${message || 'unknown error'}` })
    if (!this.isRetired) this.rebuildWorker()
    this.options.onFree()
  }

  private rebuildWorker(): void {
    try {
      this.worker = this.setupWorkerHandlers(this.options.createWorker())
    } catch (error) {
      log.warn('Worker 重建失败:', error)
      this.errorCount = MAX_WORKER_ERRORS
    }
  }

  private finishJob(outcome: JobOutcome): void {
    const job = this.current
    this.current = undefined
    this.watchdog.clear()
    // The worker may have refused the bars.
    if (!outcome.success) this.heldBars.clear()
    job?.finish(outcome)
  }
}
