/*
 * Runs one job per registered calculator through the worker pool and compares the outcome, digit
 * by digit, with a separate engine on the page. The expected digits are computed once, when the
 * module loads, and the tests share them. The tests differ in what happens to the workers: they
 * work, they are killed silently, or their file cannot be loaded. A spy on the shared engine tells
 * whether a result came from a worker or from the fallback.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { indicatorCalculators } from '#chart/indicators/calculators/indicatorCalculators.ts'
import { IndicatorCache } from '#chart/indicators/engine/IndicatorCache.ts'
import { indicatorEngine, IndicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { calculateIndicatorsParallel, createIndicatorWorker } from './calculateIndicatorsParallel.ts'
import { IndicatorWorkerPool, type IndicatorWorkerPoolOptions } from './IndicatorWorkerPool.ts'

const candles = randomWalk(400)
const jobs = [...indicatorCalculators.keys()].map((type) => ({ type, params: {}, candles, symbol: 'AAPL' }))
/**
 * Has a cache of its own, apart from the shared `indicatorEngine` that the pools here fall back
 * on.
 */
const pageEngine = new IndicatorEngine(new IndicatorCache())
const pageDigits = digitsOf(jobs.map(({ type }) => pageEngine.calculate(type, candles, {})))

/** As text, which keeps every digit and the order of the series, and compares far faster than typed arrays. */
function digitsOf(results: IndicatorResult[]): string[] {
  return results.flatMap(({ type, values }) =>
    Object.entries(values).map(([name, series]) => `${type} ${name} ${series.join()}`),
  )
}

function watchFallback() {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => void vi.restoreAllMocks())
  // The spy only records; the real calculation still runs, since the pool needs its result.
  return vi.spyOn(indicatorEngine, 'calculate')
}

function openPool(options: IndicatorWorkerPoolOptions) {
  // With 2 cores the pool takes one off for the page and clamps the rest to its minimum, which
  // gives two workers.
  const pool = new IndicatorWorkerPool({ cores: 2, ...options })
  onTestFinished(() => pool.destroy())
  return pool
}

test("every type has the page's digits in a worker, also from the worker's cache", async () => {
  // A busy machine may need longer to serve the worker's code for the first time than the page's pool waits.
  const worker = createIndicatorWorker()
  await new Promise((resolve) => worker.addEventListener('message', resolve, { once: true }))
  worker.terminate()
  const onPage = watchFallback()
  const first = await calculateIndicatorsParallel(jobs)
  indicatorEngine.clearCache()
  const second = await calculateIndicatorsParallel(jobs)

  expect(digitsOf(first)).toEqual(pageDigits)
  expect(digitsOf(second)).toEqual(pageDigits)
  // The pool hands out a cached result as the same object, so a different object shows that the
  // second batch was computed again.
  expect(second[0]).not.toBe(first[0])
  expect(onPage).not.toHaveBeenCalled()
})

test.each([
  { kills: 1, name: 'once' },
  { kills: Infinity, name: 'until none is left' },
])('every answer arrives when workers are killed without a word, $name', async ({ kills }) => {
  const onPage = watchFallback()
  let killed = 0
  const createWorker = () => {
    const worker = createIndicatorWorker()
    // The worker dies at its first message, the `loaded` notice. Terminating raises no event, so
    // the pool can notice only by the missing answer.
    if (killed++ < kills) worker.addEventListener('message', () => worker.terminate())
    return worker
  }
  // The default wait is 30 seconds for an answer; 700 ms keeps the test short.
  expect(digitsOf(await openPool({ createWorker, answerTimeoutMs: 700 }).calculateBatch(jobs))).toEqual(pageDigits)
  expect(onPage).toHaveBeenCalled()
})

test("every answer arrives when the workers' file is unreachable", async () => {
  watchFallback()
  const createWorker = vi.fn(() => new Worker('/no-such-worker.js', { type: 'module' }))
  expect(digitsOf(await openPool({ createWorker }).calculateBatch(jobs))).toEqual(pageDigits)
  // Two workers, each created three times: the first one and a replacement after the first and
  // second crash. The third crash reaches the limit.
  expect(createWorker).toHaveBeenCalledTimes(2 * 3)
})
