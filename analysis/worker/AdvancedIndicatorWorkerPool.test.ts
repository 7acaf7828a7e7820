/*
 * Checks the pool together with the real analysis code, using fake workers that reply only when a
 * test tells them to. Fake timers drive both the late ChanLun refinement and the 30-second
 * time-out. Between them the tests follow a request through dispatch, cancelling, partial sending
 * of bars, failure and the replacement of workers, and read the workers' recorded requests to see
 * what was sent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ChanLunTimeline } from '#analysis/chanlun/ChanLunTimeline.ts'
import { SmcCalculator } from '#analysis/smc/SmcCalculator.ts'
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { walkCandles } from '#chart/indicators/engine/randomWalk.testing.ts'
import { NUMBERS_PER_BAR } from '#packages/core/bars/packedBars.ts'
import { isAdvancedIndicatorCancelled } from './AdvancedIndicatorWorkerPool.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { openFakePool } from './FakeWorker.testing.ts'
import type { AnalysisTask } from './messages.ts'

const CANDLES = walkCandles(900, 3)
const CHANLUN: AnalysisTask = { type: 'chanlun', params: {} }
const SMC: AnalysisTask = { type: 'smc', params: {} }

failOnLeaks()
// Failures are logged on purpose in several tests, so the console is silenced.
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => vi.useRealTimers())

/**
 * Turns a rejection into a value and handles it from the start, since a request can be cancelled
 * long before the test awaits it.
 */
const failureOf = (answer: Promise<unknown>) => answer.catch((error: Error) => error)

test('ChanLun answers at once, and later with the exact bars of discovery', async () => {
  const { pool, answerAll } = openFakePool()
  const bars = new ChartBars(CANDLES)
  const onRefined = vi.fn()
  const first = pool.dispatch(CHANLUN, bars, 'a', onRefined)
  answerAll()
  expect(await first).toMatchObject({ runtime: { source: 'local-worker', bars: 900 } })
  // The refinement waits for a timer, so it cannot have come with the first answer.
  expect(onRefined).not.toHaveBeenCalled()

  vi.runAllTimers()
  // The expected result comes from a new timeline at the last of the 900 bars. The source is set
  // to the worker's, and the time of calculation may be any number.
  const { result } = new ChanLunTimeline().at(bars, 899, {})
  Object.assign(result.runtime!, { source: 'local-worker', generatedAt: expect.any(Number) })
  expect(onRefined.mock.calls).toEqual([[result]])
})

// Only the second request shares both chart and type with the first; the other type and the other
// chart must go on untouched.
test('a newer request cancels the older one of its chart and type, and waits for the worker with its timeline', async () => {
  const { pool, workers, answerAll } = openFakePool()
  const bars = new ChartBars(CANDLES)
  const [onOld, onNew] = [vi.fn(), vi.fn()]
  const old = failureOf(pool.dispatch(CHANLUN, bars, 'a', onOld))
  const others = [
    pool.dispatch(CHANLUN, bars, 'a', onNew),
    pool.dispatch(SMC, bars, 'a'),
    pool.dispatch(CHANLUN, bars, 'b'),
  ]
  answerAll()
  await Promise.all(others)
  vi.runAllTimers()

  expect(isAdvancedIndicatorCancelled(await old)).toBe(true)
  expect([onOld.mock.calls.length, onNew.mock.calls.length]).toEqual([0, 1])
  // The first worker gets `adv-2` although others are free, because it took `adv-1` and so became
  // the home of that chart's timeline. The other two requests go to the remaining workers.
  expect(workers.map(({ requests }) => requests.map(({ requestId }) => requestId))).toEqual([
    ['adv-1', 'adv-2'],
    ['adv-3'],
    ['adv-4'],
  ])
})

test('bars travel once to each worker, then only their tail, and all again after they have moved', async () => {
  const { pool, workers, answerAll } = openFakePool()
  const bars = new ChartBars(CANDLES.slice(100, 300))
  const changes = [
    () => bars.updateLast({ ...CANDLES[299]!, high: 500 }),
    () => CANDLES.slice(300).forEach((candle) => bars.append(candle)),
    () => bars.prepend(CANDLES.slice(0, 100)),
  ]
  // The first change does nothing, so that round sends the whole series.
  for (const change of [() => {}, ...changes]) {
    change()
    // One request for each worker brings them all up to date. They share a scope and type, so each
    // cancels the one before and only the last answer can be compared.
    const answers = workers.map(() => failureOf(pool.dispatch(SMC, bars)))
    answerAll()
    // Equality with a direct calculation shows that the worker has joined the kept bars and the
    // tail correctly.
    expect(await answers.at(-1)).toEqual(new SmcCalculator().calculate(bars))
  }
  // First come all 200 bars, then the changed last one, then 600 appended bars together with the
  // bar before them. Prepending moves every bar, so all 900 are sent.
  expect(workers[0]!.requests.map(({ candles }) => candles.length / NUMBERS_PER_BAR)).toEqual([200, 1, 601, 900])
})

test('a chart whose bars a worker has let go sends them again', async () => {
  const { pool, answerAll } = openFakePool()
  const bars = new ChartBars(CANDLES.slice(0, 50))
  // Sixty charts over three workers are twenty each if spread evenly, more than the 16 that one
  // may hold. By the time chart 0 is asked for again, its bars have been dropped.
  for (const chart of [...Array(60).keys(), 0]) {
    const answer = pool.dispatch(CHANLUN, bars, `chart-${chart}`)
    answerAll()
    // The first time is right only if the series was sent from its beginning.
    expect(await answer).toMatchObject({ runtime: { firstTime: CANDLES[0]!.time } })
  }
})

// Both errors are thrown inside the worker: one for a series without bars, one for a type that the
// cast hides from the compiler.
test.each([
  { task: CHANLUN, barCount: 0, message: 'Invalid ChanLun replay index' },
  { task: { type: 'tea' } as unknown as AnalysisTask, barCount: 20, message: 'Unknown indicator type: tea' },
])('a failure arrives with its message: $message', async ({ task, barCount, message }) => {
  const { pool, answerAll } = openFakePool()
  const answer = pool.dispatch(task, new ChartBars(CANDLES.slice(0, barCount)))
  answerAll()
  await expect(answer).rejects.toThrow(message)
})

test('a killed worker is replaced after the time-out, and its successor gets all bars', async () => {
  const { pool, workers, answerAll } = openFakePool()
  const bars = new ChartBars(CANDLES)
  const lost = failureOf(pool.dispatch(CHANLUN, bars, 'a'))
  vi.advanceTimersByTime(30_000)
  expect(await lost).toMatchObject({ message: 'Advanced indicator request timed out after 30s: chanlun (scope=a)' })
  // Three workers were there from the start; the fourth replaces the one that did not answer.
  expect(workers.map(({ isTerminated }) => isTerminated)).toEqual([true, false, false, false])

  // What a worker holds is recorded for that worker alone, so its successor starts with nothing
  // kept.
  const answer = pool.dispatch(CHANLUN, bars, 'a')
  answerAll()
  expect(await answer).toMatchObject({ diagnostic: { code: 'ok' } })
})

test('a request may wait for its turn for longer than a worker may take', async () => {
  const { pool, workers } = openFakePool()
  const bars = new ChartBars(CANDLES)
  // Three workers take nine requests in three rounds of 20 seconds. The last three wait for 40
  // seconds, yet none runs for more than 20, and only the running time counts toward the limit of
  // 30.
  const answers = Array.from({ length: 9 }, (_, chart) => pool.dispatch(SMC, bars, `chart-${chart}`))
  for (let round = 0; round < 3; round++) {
    vi.advanceTimersByTime(20_000)
    for (const worker of workers) worker.answer()
  }
  expect(await Promise.all(answers)).toHaveLength(9)
})

test('workers that never load are given up', async () => {
  const { pool, workers, crashAll } = openFakePool()
  const bars = new ChartBars(CANDLES)
  const failures = Array.from({ length: 9 }, (_, chart) => failureOf(pool.dispatch(SMC, bars, `chart-${chart}`)))
  crashAll()
  // Each of the first five load failures is followed by a replacement, and the sixth reaches the
  // limit: 3 + 5 = 8.
  expect(workers).toHaveLength(8)
  expect(await failures[0]).toMatchObject({ message: 'Advanced indicator worker crashed: out of memory' })
  // The eight workers took one request down with them each, which leaves the ninth without a
  // worker.
  expect(await failures[8]).toMatchObject({ message: 'Advanced indicator worker unavailable' })
  // Once no worker is left, a new request is rejected straight away instead of waiting in the
  // queue.
  await expect(pool.dispatch(SMC, bars)).rejects.toThrow('Worker not available')
})
