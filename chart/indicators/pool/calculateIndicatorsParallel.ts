import { registerIndicatorWorkerPool } from '#chart/indicators/engine/IndicatorEngine.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { IndicatorWorkerPool, type IndicatorJob } from './IndicatorWorkerPool.ts'

let pool: IndicatorWorkerPool | undefined

/** The page's one pool. Its workers start with the first call. */
export function getIndicatorWorkerPool(): IndicatorWorkerPool {
  if (!pool) {
    pool = new IndicatorWorkerPool({ createWorker: createIndicatorWorker, cores: navigator.hardwareConcurrency })
    registerIndicatorWorkerPool(pool)
  }
  return pool
}

/**
 * Computes a chart's indicators in the workers and delivers them together, in the order of the jobs.
 * Abort a batch that nobody wants any more, so that the next does not wait behind it: the promise then rejects with
 * the signal's reason.
 */
export async function calculateIndicatorsParallel(
  jobs: readonly IndicatorJob[],
  signal?: AbortSignal,
): Promise<IndicatorResult[]> {
  return jobs.length === 0 ? [] : getIndicatorWorkerPool().calculateBatch(jobs, signal)
}

export function createIndicatorWorker(): Worker {
  return new Worker(new URL('./indicator.worker.ts', import.meta.url), { type: 'module', name: 'indicators' })
}
