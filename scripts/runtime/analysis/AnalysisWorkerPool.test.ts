/*
 * Drives the pool with fake workers that record each request and answer only when told, so every
 * order of events is set by the test. Most tests look at the settled outcome, which `run` reduces
 * to a result or an error code, and at what the workers received. One test goes through the page's
 * scheduler instead, to see how it treats a pool without workers.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { getComputeTaskScheduler } from '#scripts/runtime/ComputeTaskScheduler.ts'
import type { AnalysisTaskRequest, AnalysisWorkerPoolError } from './analysisTasks.ts'
import { AnalysisWorkerPool, type AnalysisWorkerPoolOptions } from './AnalysisWorkerPool.ts'

class FakeWorker extends EventTarget {
  readonly requests: AnalysisTaskRequest[] = []
  isTerminated = false

  postMessage(request: AnalysisTaskRequest): void {
    this.requests.push(request)
  }

  terminate(): void {
    this.isTerminated = true
  }

  /**
   * Answers the latest request unless the response brings its own id. A cancel request carries the
   * id of its task, so an answer after it still reaches that task.
   */
  answer(response: object): void {
    const data = { requestId: this.requests.at(-1)?.requestId, ...response }
    this.dispatchEvent(new MessageEvent('message', { data }))
  }
}

afterEach(() => void vi.useRealTimers())

function openPool(options: AnalysisWorkerPoolOptions = {}) {
  const workers: FakeWorker[] = []
  // `push` returns the new length, so the index less one is the worker just added. Replacement
  // workers land in the same list.
  const workerFactory = () => workers[workers.push(new FakeWorker()) - 1]!
  const pool = new AnalysisWorkerPool({ workerFactory, workerCount: 1, ...options })
  onTestFinished(() => pool.destroy())
  /** Resolves with the result, or with the failure's code. */
  const run = (signal?: AbortSignal) =>
    pool.execute('wave', {}, { signal }).catch((error: AnalysisWorkerPoolError) => error.code)
  return { pool, workers, run }
}

test('the scheduler fails an analysis task at once, since its pool has no workers', async () => {
  const input = { analysisType: 'wave', payload: {} }
  expect(
    await getComputeTaskScheduler().submit({ id: 'a', type: 'analysis', input, priority: 'normal' }),
  ).toMatchObject({
    status: 'failed',
    error: t('sweepUi.compute.analysisPoolUnavailable'),
  })
})

test('tasks run in their order, a full queue refuses, and a failing hook stops nothing', async () => {
  const onTaskStarted = () => {
    throw new Error('hook')
  }
  const { pool, workers, run } = openPool({ maxQueueSize: 1, hooks: { onTaskStarted } })
  // One task runs, one fills the queue of size 1, and the third is refused. The first answer makes
  // the pool post the second task at once, so the next answer belongs to that one. The average is
  // (10 + 30) / 2 = 20.
  const outcomes = Promise.all([run(), run(), run()])
  workers[0]!.answer({ responseKind: 'result', result: 7, durationMs: 10 })
  workers[0]!.answer({ responseKind: 'error', error: { code: 'no_data', message: '' }, durationMs: 30 })
  expect(await outcomes).toEqual([7, 'no_data', 'queue_full'])
  expect(pool.getStats()).toMatchObject({ completedTaskCount: 1, failedTaskCount: 1, averageExecutionMs: 20 })
})

test.each<[string, (worker: FakeWorker) => unknown]>([
  ['timeout', () => vi.advanceTimersByTime(30_000)],
  ['worker_crashed', (worker) => worker.dispatchEvent(new Event('error'))],
  ['invalid_response', (worker) => worker.answer({})],
])('after %s the next task gets a new worker, and the old one is not heard', async (code, breakWorker) => {
  vi.useFakeTimers()
  const { workers, run } = openPool()
  const outcomes = Promise.all([run(), run()])
  breakWorker(workers[0]!)
  // The old worker answers with the id of its own ended task, but its listeners are gone. Only the
  // answer of `workers[1]` counts.
  workers[0]!.answer({ responseKind: 'result', result: 'late' })
  workers[1]!.answer({ responseKind: 'result', result: 'next' })
  expect(await outcomes).toEqual([code, 'next'])
  expect(workers.map((worker) => worker.isTerminated)).toEqual([true, false])
})

test('an aborted task never starts, and a running one is asked once to stop', async () => {
  const { workers, run } = openPool()
  const [running, waiting] = [new AbortController(), new AbortController()]
  const outcomes = Promise.all([run(running.signal), run(waiting.signal)])
  // The waiting task leaves the queue without a message to the worker, which is why the requests
  // below show one task and one cancel.
  waiting.abort()
  running.abort()
  workers[0]!.answer({ responseKind: 'cancelled' })
  expect(await outcomes).toEqual(['cancelled', 'cancelled'])
  expect(workers[0]!.requests.map((request) => request.requestKind)).toEqual(['task', 'cancel'])
})

test('destroying ends running, waiting and later tasks', async () => {
  const { pool, run } = openPool()
  // With one worker, the first of these runs and the second waits. The third, submitted after the
  // end, is refused.
  const earlier = [run(), run()]
  pool.destroy()
  expect(await Promise.all([...earlier, run()])).toEqual(Array(3).fill('pool_destroyed'))
})
