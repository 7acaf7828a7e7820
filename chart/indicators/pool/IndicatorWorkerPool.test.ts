/*
 * Tests the pool with workers that answer on command, so the order of replies, crashes and silence
 * is under the test's control. Expected values come from a separate engine on this thread, and a
 * spy on the fallback engine tells whether the page had to calculate. Tests in which nobody
 * answers rely on that fallback to settle their promises. Batches are rebuilt from a seed, so the
 * same seed must yield the same bars.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { IndicatorCache } from '#chart/indicators/engine/IndicatorCache.ts'
import { IndicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { FakeWorker } from './FakeWorker.testing.ts'
import { IndicatorWorkerPool, type IndicatorJob } from './IndicatorWorkerPool.ts'

failOnLeaks()

const TYPES = ['MA', 'EMA', 'MACD', 'RSI', 'KDJ', 'BOLL']

/**
 * `workerLimit` counts every worker created, replacements included, so a limit of 1 also makes the
 * replacement of a crashed worker fail.
 */
function openPool({ cores = 2, workerLimit = Infinity } = {}) {
  const workers: FakeWorker[] = []
  const fallbackEngine = new IndicatorEngine(new IndicatorCache())
  const onPage = vi.spyOn(fallbackEngine, 'calculate')
  // Crashes and failures are provoked on purpose here, so their log output is silenced until the
  // mocks are restored.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const createWorker = () => {
    if (workers.length >= workerLimit) throw new Error('no more workers')
    workers.push(new FakeWorker())
    return workers.at(-1)!
  }
  const pool = new IndicatorWorkerPool({ createWorker, cores, fallbackEngine })
  onTestFinished(() => {
    pool.destroy()
    vi.restoreAllMocks()
  })

  /** The last worker first, so that answers come out of order. */
  const answerAll = <Result>(asked: Promise<Result>) => {
    // The search is repeated after each answer, because an answer may make the pool post the next
    // job at once. The loop ends when no living worker has a request open.
    for (let worker; (worker = workers.findLast(({ isAsked }) => isAsked));) worker.answer()
    return asked
  }
  return { pool, workers, onPage, answerAll }
}

/**
 * The symbol carries the seed, so tests can tell from a request which batch it belongs to.
 */
function batch(seed = 1): IndicatorJob[] {
  const candles = randomWalk(60, seed)
  return TYPES.map((type) => ({ type, params: {}, candles, symbol: `S${seed}` }))
}

/**
 * A fresh engine and cache each time, so no result of the pool can leak into the expectation.
 */
function resultsOf(jobs: IndicatorJob[]) {
  const engine = new IndicatorEngine(new IndicatorCache())
  return jobs.map(({ type, candles, params }) => engine.calculate(type, candles, params))
}

// A reported 0 stands for an unknown number and gives three workers; a single processor still
// gives two, and eight give four.
test.each([
  [1, 2],
  [0, 3],
  [8, 4],
])('%i reported processors give %i workers', (cores, count) => {
  expect(openPool({ cores }).workers).toHaveLength(count)
})

test('a batch keeps its order, sends the bars once to each worker, and is cached', async () => {
  const { pool, workers, onPage, answerAll } = openPool()
  const results = await answerAll(pool.calculateBatch(batch()))
  expect(results).toEqual(resultsOf(batch()))
  // Six jobs share the same bars over two workers, yet one request per worker carries them; the
  // rest name them by signature.
  expect(workers.map(({ requests }) => requests.filter(({ packedCandles }) => packedCandles).length)).toEqual([1, 1])
  // Nobody answers this second batch, so it can settle only from the cache, and `toBe` demands the
  // very same object.
  expect((await pool.calculateBatch(batch()))[0]).toBe(results[0])
  expect(onPage).not.toHaveBeenCalled()
})

test('the worker that has done least gets the next job', async () => {
  const { pool, workers, answerAll } = openPool()
  await answerAll(pool.calculateBatch(batch().slice(0, 3)))
  await answerAll(pool.calculateBatch(batch(2).slice(0, 1)))
  await answerAll(pool.calculateBatch(batch(3).slice(0, 1)))
  // Answering the last worker first gives it the third S1 job, two against one. S2 then goes to
  // the first worker, and at two each so does S3.
  expect(workers.map(({ requests }) => requests.map(({ symbol }) => symbol))).toEqual([
    ['S1', 'S2', 'S3'],
    ['S1', 'S1'],
  ])
})

test('workers answer again from their caches, and get back the bars that they have dropped', async () => {
  const { pool, onPage, answerAll } = openPool()
  // Seven different series, some repeated at once and some after several others, so both held and
  // dropped bars come up.
  for (const seed of [1, 1, 2, 3, 1, 4, 5, 6, 2, 1, 7, 3]) {
    // Empties the pool's own cache, otherwise repeated seeds would not reach the workers.
    pool.clearCache()
    expect(await answerAll(pool.calculateBatch(batch(seed)))).toEqual(resultsOf(batch(seed)))
  }
  // Dropped bars must be sent to the worker again; calculating on the page would give equal
  // results but fail here.
  expect(onPage).not.toHaveBeenCalled()
})

test('a price that changes while jobs wait reaches the next batch and not this one', async () => {
  const { pool, workers, answerAll } = openPool()
  const jobs = batch()
  const before = pool.calculateBatch(jobs)
  // The change comes after the batch was asked for. The crash then forces its job to be sent to a
  // new worker, which must still get the old price.
  jobs[0]!.candles.close[30] = 7
  workers[0]!.crash()
  expect(await answerAll(before)).toEqual(resultsOf(batch()))
  // The same job objects now hold the new close, so an answer cached for the old bars would not
  // match.
  expect(await answerAll(pool.calculateBatch(jobs))).toEqual(resultsOf(jobs))
})

test('a crashed worker is replaced twice; when all have retired, the page computes what waits', async () => {
  const { pool, workers, onPage } = openPool()
  const jobs = [...batch(1), ...batch(2)]
  const asked = pool.calculateBatch(jobs)
  // Replacements are pushed to this array while the loop runs, so it crashes them too: two workers
  // with two replacements each make six.
  for (const worker of workers) worker.crash()
  expect(await asked).toEqual(resultsOf(jobs))
  expect(workers.map(({ isTerminated }) => isTerminated)).toEqual(Array(6).fill(true))
  // No worker has answered, so all twelve jobs fall to the page.
  expect(onPage).toHaveBeenCalledTimes(jobs.length)
})

test('a worker may load for longer than it may calculate', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { pool, workers, onPage } = openPool()
  const asked = pool.calculateBatch(batch().slice(0, 1))
  // A minute without a `loaded` message must not count as a stuck calculation.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(onPage).not.toHaveBeenCalled()
  // From this message on the shorter limit applies, and after 30 seconds of silence the page takes
  // the job over.
  workers[0]!.dispatchEvent(new MessageEvent('message', { data: { type: 'loaded' } }))
  await vi.advanceTimersByTimeAsync(30_000)
  expect(onPage).toHaveBeenCalledOnce()
  expect(await asked).toEqual(resultsOf(batch().slice(0, 1)))
})

// With a limit of 0 there is no worker to crash, hence the `?.`. With 1 the only worker crashes
// and creating another throws. In both cases the page must deliver without anyone answering.
test.each([0, 1])('with room for %i workers and none to replace them, every answer arrives', async (workerLimit) => {
  const { pool, workers } = openPool({ workerLimit })
  const asked = pool.calculateBatch(batch())
  workers[0]?.crash()
  expect(await asked).toEqual(resultsOf(batch()))
})

test('a calculator that fails in a worker is tried on the page, whose failure reaches the caller', async () => {
  const { pool, workers, onPage, answerAll } = openPool()
  const fail = () => {
    throw new Error('broken')
  }
  // Replaces the calculator in each worker's engine, while the page's engine keeps the working
  // one.
  for (const { engine } of workers) engine.register('RSI', fail)
  expect(await answerAll(pool.calculateBatch(batch()))).toEqual(resultsOf(batch()))
  // One call for RSI; the other five results came from the workers.
  expect(onPage).toHaveBeenCalledOnce()

  // Now both sides fail. Bars not used before keep the cache from answering.
  onPage.mockImplementation(fail)
  await expect(answerAll(pool.calculateAsync('RSI', {}, randomWalk(9)))).rejects.toThrow('broken')
})

test('jobs that the channel refuses are computed on the page, also those that waited', async () => {
  const { pool, workers, answerAll } = openPool()
  const asked = pool.calculateBatch(batch())
  // By now each worker has its first job, so the refusal meets the jobs that are still waiting and
  // are posted after an answer.
  for (const worker of workers) {
    worker.postMessage = () => {
      throw new DOMException('out of memory', 'DataCloneError')
    }
  }
  expect(await answerAll(asked)).toEqual(resultsOf(batch()))
})

test('after destroy the page computes running, waiting and new jobs', async () => {
  const { pool, workers } = openPool()
  const asked = pool.calculateBatch(batch())
  // Nobody answers from here on, so the running jobs can settle only if the pool hands them to the
  // page itself.
  pool.destroy()
  expect(await asked).toEqual(resultsOf(batch()))
  expect(await pool.calculateBatch(batch(2))).toEqual(resultsOf(batch(2)))
  // Still two entries, so the batch asked for after `destroy` has not started another worker.
  expect(workers.map(({ isTerminated }) => isTerminated)).toEqual([true, true])
})

test('nine charts flip through twenty instruments, and the last does not wait for the others', async () => {
  const { pool, workers, onPage, answerAll } = openPool()
  // The seeds differ for each chart and instrument, such as 2008 for chart 8 of instrument 20, so
  // neither cache nor held bars can shorten the work.
  const show = (instrument: number, signal?: AbortSignal) =>
    Promise.all(Array.from({ length: 9 }, (_, chart) => pool.calculateBatch(batch(instrument * 100 + chart), signal)))

  for (let instrument = 1; instrument < 20; instrument++) {
    const controller = new AbortController()
    const left = show(instrument, controller.signal)
    // Aborted at once, while no worker has answered. Jobs already posted stay with their workers;
    // those still waiting must be dropped.
    controller.abort()
    await expect(left).rejects.toMatchObject({ name: 'AbortError' })
  }
  const last = await answerAll(show(20))

  expect(last[8]).toEqual(resultsOf(batch(2008)))
  // Two requests from the first instrument, one per worker, plus 9 × 6 = 54 for the last make 56.
  // Anything posted for the instruments between would raise the count.
  expect(workers.flatMap(({ requests }) => requests)).toHaveLength(workers.length + 9 * TYPES.length)
  expect(onPage).not.toHaveBeenCalled()
})

test("an abort leaves other charts' jobs alone", async () => {
  const { pool, answerAll } = openPool()
  const controller = new AbortController()
  const kept = pool.calculateBatch(batch(1))
  const dropped = pool.calculateBatch(batch(2), controller.signal)
  controller.abort()
  // The caller gets the signal's own reason object, not a new error that looks like it.
  await expect(dropped).rejects.toBe(controller.signal.reason)
  // Both batches shared the same workers and queue, so the abort must remove jobs by their signal
  // and leave the rest in place.
  expect(await answerAll(kept)).toEqual(resultsOf(batch(1)))
})
