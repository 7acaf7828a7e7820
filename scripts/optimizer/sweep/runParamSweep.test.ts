/*
 * Tests the order of rows, the counting, the two ways of stopping early and the yielding of
 * `runParamSweep`. Most tests hold each run open through `startSweep` and settle it by index,
 * which fixes the order in which runs end. The last one uses runs that answer at once.
 */
import { expect, test } from 'vitest'
import { runParamSweep, type SweepOutcome } from './runParamSweep.ts'

type Outcome = SweepOutcome<number>

/** A sweep of the numbers from 0, whose runs end when the test says so. */
function startSweep(total: number, concurrency: number) {
  const controller = new AbortController()
  const runs: { resolve(outcome: Outcome): void; reject(error: unknown): void }[] = []
  const ended = runParamSweep({
    combinations: Array.from({ length: total }, (_, index) => index),
    // The executor runs synchronously, so an entry in `runs` shows that its run has started.
    runCombo: (index) => new Promise<Outcome>((resolve, reject) => (runs[index] = { resolve, reject })),
    signal: controller.signal,
    concurrency,
  })
  // A later run starts only some turns after an earlier one has ended, so its entry has to be
  // waited for.
  const started = async (index: number) => {
    await expect.poll(() => runs[index], { interval: 1 }).toBeDefined()
    return runs[index]!
  }
  return { controller, runs, ended, started }
}

test('rows keep the order of the combinations, and what gave no row is counted', async () => {
  const { runs, ended, started } = startSweep(5, 2)
  expect(runs).toHaveLength(2)
  // Run 1 ends before run 0, yet its row must come second. Run 0 keeps its slot until the end, so
  // runs 2 to 4 go through the other slot in turn and "out of memory" is surely the first error.
  runs[1]!.resolve({ kind: 'ok', item: 1 })
  ;(await started(2)).reject('out of memory')
  ;(await started(3)).resolve({ kind: 'error', message: 'second' })
  ;(await started(4)).resolve({ kind: 'no_signal' })
  runs[0]!.resolve({ kind: 'ok', item: 0 })
  expect(await ended).toMatchObject({
    results: [0, 1],
    summary: { done: 5, succeeded: 2, noSignal: 1, failed: 2, firstError: 'out of memory', cancelled: false },
  })
})

test('after a stop no run starts, and the one in flight is not counted', async () => {
  // A concurrency below one must still start one run.
  const { controller, runs, ended, started } = startSweep(5, 0.5)
  runs[0]!.resolve({ kind: 'ok', item: 0 })
  await started(1)
  controller.abort()
  // This run succeeds, but only after the abort, so `done` stays at 1.
  runs[1]!.resolve({ kind: 'ok', item: 1 })
  expect(await ended).toMatchObject({ results: [0], summary: { done: 1, total: 5, cancelled: true } })
  expect(runs).toHaveLength(2)
})

test('a script that is no strategy ends the sweep after the runs in flight', async () => {
  const { runs, ended } = startSweep(9, 2)
  runs[0]!.resolve({ kind: 'not_strategy' })
  runs[1]!.resolve({ kind: 'no_signal' })
  expect((await ended).summary).toMatchObject({ done: 2, notStrategy: true, cancelled: false })
  expect(runs).toHaveLength(2)
})

test('runs that answer at once still give the page a turn', async () => {
  let done = 0
  // Queued before the sweep starts, this callback fires only once the event loop gets a turn. A
  // sweep that merely chained promises would reach 5000 first.
  const doneAtTurn = new Promise((resolve) => setImmediate(() => resolve(done)))
  await runParamSweep({
    combinations: Array.from({ length: 5000 }),
    runCombo: async () => ({ kind: 'no_signal' }),
    signal: new AbortController().signal,
    onProgress: (count) => (done = count),
    // The clock moves on by one for each finished run, so the time slices end without any real
    // waiting.
    now: () => done,
  })
  expect(await doneAtTurn).toBeLessThan(5000)
})
