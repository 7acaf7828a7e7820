import { t } from '#app/i18n/i18n.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { packBars } from '#packages/core/bars/packedBars.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import { LOAD_TIMEOUT_MS, WorkerPool } from '#packages/core/workers/WorkerPool.ts'
import type { JobOutcome, PoolWorker } from '#packages/core/workers/WorkerSlot.ts'
import { unpackScriptResult } from './packedScriptResult.ts'
import { prepareScriptExecutionConfig, type ScriptRunOptions } from './prepareScriptExecutionConfig.ts'
import type { ScriptLanguage, ScriptWorkerReply, ScriptWorkerRequest } from './scriptMessages.ts'

export const SCRIPT_RUN_TIMEOUT_MS = 15_000
/** A worker whose file can't be loaded crashes at once, and would otherwise be replaced without end. */
const MAX_CRASHES_IN_A_ROW = 3

interface ScriptWorkerPoolOptions {
  workerFactory?: () => PoolWorker
  workerCount?: number
}

const log = createLogger('ScriptWorkerPool')

let pagePool: ScriptWorkerPool | undefined
onStartFresh(() => {
  pagePool?.destroy()
  pagePool = undefined
})

/** The page's one pool. Its workers start with the first call. */
export function getScriptWorkerPool(): ScriptWorkerPool {
  return (pagePool ??= new ScriptWorkerPool())
}

/**
 * Runs scripts in workers, in the order in which they were asked for. A script can't be interrupted, so a run that is
 * cancelled or takes too long costs its worker, which is replaced. Without a worker a run fails: a script is foreign
 * code that may never end, and the pool never runs one on the page's thread.
 */
export class ScriptWorkerPool {
  private readonly pool: WorkerPool<ScriptWorkerReply>
  private requestCounter = 0

  constructor({
    workerFactory = createScriptWorker,
    workerCount = defaultWorkerCount(),
  }: ScriptWorkerPoolOptions = {}) {
    this.pool = new WorkerPool({
      createWorker: workerFactory,
      workerCount,
      requestIdOf: (reply) => reply.requestId,
      answerTimeoutMs: SCRIPT_RUN_TIMEOUT_MS,
      loadTimeoutMs: LOAD_TIMEOUT_MS,
      cancelStopsWorker: true,
      mayReplace: ({ inARow }) => inARow < MAX_CRASHES_IN_A_ROW,
      onCrash: (message) => log.warn('A script worker crashed.', message),
      onCreateFailure: (error) => log.warn('A script worker could not be started.', messageOf(error)),
    })
  }

  /** The promise rejects when the run is refused or lost. A failure inside the script is part of the result. */
  executeAsyncCancellable(language: ScriptLanguage, code: string, candles: BarColumns, options: ScriptRunOptions = {}) {
    const requestId = `script-${Date.now()}-${++this.requestCounter}`
    const promise = new Promise<PineScriptResult>((resolve, reject) => {
      const config = prepareScriptExecutionConfig(code, candles, options)
      const request: ScriptWorkerRequest = {
        requestId,
        type: 'execute',
        language,
        code,
        candles: packBars(candles),
        config,
      }
      this.pool.reviveSlots()
      this.pool.submit({
        requestId,
        createRequest: () => request,
        finish(outcome) {
          if (outcome.ok && outcome.reply.type === 'result') resolve(unpackScriptResult(outcome.reply))
          else reject(new Error(describeFailure(outcome)))
        },
      })
    })
    return { requestId, promise }
  }

  executeAsync(
    language: ScriptLanguage,
    code: string,
    candles: BarColumns,
    options?: ScriptRunOptions,
  ): Promise<PineScriptResult> {
    return this.executeAsyncCancellable(language, code, candles, options).promise
  }

  /** Returns whether the run was waiting or running. */
  cancel(requestId: string): boolean {
    return this.pool.cancel((job) => job.requestId === requestId)
  }

  isAvailable(): boolean {
    return this.pool.isAvailable
  }

  destroy(): void {
    this.pool.dispose()
  }
}

function describeFailure(outcome: JobOutcome<ScriptWorkerReply>): string {
  if (outcome.ok) return isolatedFailure(outcome.reply.type === 'error' ? outcome.reply.message : '')
  switch (outcome.reason) {
    case 'cancelled':
      return t('scriptingUi.worker.cancelled')
    case 'timedOut':
      return `Script execution timeout after ${SCRIPT_RUN_TIMEOUT_MS / 1000} seconds`
    case 'noWorker':
      return t('scriptingUi.worker.envUnavailable')
    case 'destroyed':
      return isolatedFailure('ScriptWorkerPool destroyed')
    case 'crashed':
    case 'notPosted':
      return isolatedFailure(`Worker crashed: ${outcome.message || 'unknown worker error'}`)
  }
}

function isolatedFailure(msg: string): string {
  log.error('A script run failed, and is not repeated on the page’s thread.', msg)
  return t('scriptingUi.worker.isolatedFailed', { msg })
}

function createScriptWorker(): Worker {
  return new Worker(new URL('./script.worker.ts', import.meta.url), { type: 'module' })
}

/** Two cores stay free for the page and its charts. */
export function defaultWorkerCount(): number {
  return clamp((globalThis.navigator?.hardwareConcurrency || 4) - 2, 1, 4)
}
