/*
 * Drives a `WorkerPool` with workers that only record what they are sent, so each test decides
 * when one replies, crashes or stays silent. Time is faked and moves only when a test advances it.
 * `openPool` collects the workers in order of creation and the jobs' outcomes as text, and the
 * tests read from these lists what the pool did.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { WorkerPool, type WorkerPoolOptions } from './WorkerPool.ts'

failOnLeaks()

const TIMEOUT_MS = 1000

interface Reply {
  completes?: string
  isSpoiled?: boolean
}

class FakeWorker extends EventTarget {
  readonly requests: unknown[] = []
  isTerminated = false

  postMessage(request: unknown): void {
    this.requests.push(request)
  }

  /**
   * A terminated fake can still send, which lets a test deliver a late message from a replaced
   * worker.
   */
  terminate(): void {
    this.isTerminated = true
  }

  send(data: Reply): void {
    this.dispatchEvent(new MessageEvent('message', { data }))
  }

  crash(): void {
    this.dispatchEvent(new Event('error'))
  }
}

function openPool(options: Partial<WorkerPoolOptions<Reply>> = {}) {
  vi.useFakeTimers()
  const workers: FakeWorker[] = []
  const outcomes: string[] = []
  const pool = new WorkerPool<Reply>({
    // `push` returns the new length, so one less is the index of the worker just added: with one
    // slot, `workers[1]` is the first replacement.
    createWorker: () => workers[workers.push(new FakeWorker()) - 1]!,
    workerCount: 1,
    answerTimeoutMs: TIMEOUT_MS,
    requestIdOf: (reply) => reply.completes,
    onCrash: () => {},
    onCreateFailure: () => {},
    ...options,
  })
  onTestFinished(() => {
    pool.dispose()
    vi.useRealTimers()
  })
  const submit = (...requestIds: string[]) => {
    for (const requestId of requestIds) {
      pool.submit({
        requestId,
        createRequest: () => requestId,
        finish: (outcome) => outcomes.push(`${requestId} ${outcome.ok ? 'done' : outcome.reason}`),
      })
    }
  }
  return { pool, workers, outcomes, submit }
}

test('a time-out, a cancellation and a spoiled worker each bring a new worker, and none counts as a crash', () => {
  const { pool, workers, outcomes, submit } = openPool({
    cancelStopsWorker: true,
    spoilsWorker: (reply) => reply.isSpoiled === true,
    // Had any of the three counted as a crash, the slot would be retired and the jobs after it
    // would finish as `noWorker`.
    mayReplace: () => false,
  })
  submit('a', 'b', 'c', 'd')
  vi.advanceTimersByTime(TIMEOUT_MS)
  pool.cancel((job) => job.requestId === 'b')
  // Worker 1 was terminated with `b`, so its late message is ignored. If it counted, `d` would go
  // to worker 2.
  workers[1]!.send({ completes: 'c' })
  workers[2]!.send({ completes: 'c', isSpoiled: true })

  expect(outcomes).toEqual(['a timedOut', 'b cancelled', 'c done'])
  expect(workers.map(({ requests }) => requests)).toEqual([['a'], ['b'], ['c'], ['d']])
  expect(workers.map(({ isTerminated }) => isTerminated)).toEqual([true, true, true, false])
})

test('the time to load does not count towards the answer, and a worker that never loads has crashed', () => {
  const { workers, outcomes, submit } = openPool({ loadTimeoutMs: 5 * TIMEOUT_MS })
  submit('a', 'b', 'c')
  vi.advanceTimersByTime(4 * TIMEOUT_MS)
  // After 4000 ms of the 5000 allowed for loading, this first message starts a fresh 1000 ms for
  // `a`.
  workers[0]!.send({})
  vi.advanceTimersByTime(TIMEOUT_MS / 2)
  workers[0]!.send({ completes: 'a' })
  vi.advanceTimersByTime(TIMEOUT_MS)
  expect(outcomes).toEqual(['a done', 'b timedOut'])

  // The time-out of `b` brought a new worker that has to load again, so `c` gets 5000 ms, and
  // silence until then is a crash.
  vi.advanceTimersByTime(5 * TIMEOUT_MS)
  expect(outcomes).toEqual(['a done', 'b timedOut', 'c crashed'])
})

test('by default only waiting jobs are cancelled, and a running one keeps its worker until it replies', () => {
  const { pool, workers, outcomes, submit } = openPool()
  submit('a', 'b', 'c')
  expect(pool.cancel((job) => job.requestId !== 'c')).toBe(true)
  expect(pool.cancel((job) => job.requestId === 'b')).toBe(false)
  workers[0]!.send({ completes: 'a' })

  expect(outcomes).toEqual(['b cancelled', 'a done'])
  expect(workers.map(({ requests }) => requests)).toEqual([['a', 'c']])
})

test('a message that completes no request is passed on and leaves the worker busy', () => {
  const onOtherMessage = vi.fn()
  const { workers, submit } = openPool({ onOtherMessage })
  submit('a', 'b')
  workers[0]!.send({})

  expect(onOtherMessage).toHaveBeenCalledExactlyOnceWith({})
  expect(workers[0]!.requests).toEqual(['a'])
})

test('only workers that never answered count as load failures, and any message starts the count again', () => {
  const { pool, workers, outcomes, submit } = openPool({ mayReplace: ({ loadFailures }) => loadFailures < 2 })
  workers[0]!.crash()
  // The crash of worker 0 made the count 1. This message sets it back to 0, and the crash that
  // follows adds nothing, since the worker had answered.
  workers[1]!.send({})
  workers[1]!.crash()
  workers[2]!.crash()
  expect(pool.isAvailable).toBe(true)

  submit('a', 'b')
  // With worker 2, this is the second load failure in a row: `mayReplace` refuses, and no worker
  // is left for `b` and `c`.
  workers[3]!.crash()
  submit('c')
  expect(outcomes).toEqual(['a crashed', 'b noWorker', 'c noWorker'])
})

test('disposing ends the workers and finishes running and waiting jobs once', () => {
  const { pool, workers, outcomes, submit } = openPool()
  submit('a', 'b')
  pool.dispose()
  // A timer left running would fire here and show as a second outcome or another worker.
  vi.runAllTimers()

  expect(outcomes).toEqual(['a destroyed', 'b destroyed'])
  expect(workers.map(({ isTerminated }) => isTerminated)).toEqual([true])
})
