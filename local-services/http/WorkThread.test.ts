/*
 * Checks how accounts share worker threads: they take turns on a single one, a second stays free
 * for another account, and a run over its shared deadline gives way. Shared memory lets the tests
 * decide when a run ends.
 */
import { expect, onTestFinished, test } from 'vitest'
import { WorkThread } from './WorkThread.ts'

const MINUTE_MS = 60_000

function startSleeper(options: { threads?: number; sharedDeadlineMs?: number } = {}) {
  const entry = { name: 'sleeper.testing', beside: import.meta.url, deadlineMs: MINUTE_MS, ...options }
  const thread = new WorkThread<Int32Array, string>(entry)
  onTestFinished(() => thread.dispose())
  return thread
}

/** A run lasts until its bell is rung. */
const newBell = () => new Int32Array(new SharedArrayBuffer(4))

/**
 * The value is stored before the wake-up, so a bell can be rung ahead of its run: a notify alone
 * reaches only those already waiting.
 */
function ring(bell: Int32Array): Int32Array {
  Atomics.store(bell, 0, 1)
  Atomics.notify(bell, 0)
  return bell
}

test.each([
  { name: 'beside one thread, an account with many runs holds up another by one', options: { threads: 1 } },
  { name: 'with the usual threads, it holds up nobody', options: {} },
])('$name', async ({ options }) => {
  const thread = startSleeper(options)
  const bells = { busy: newBell(), quiet: ring(newBell()) }
  const finished: string[] = []
  const run = (account: keyof typeof bells) => thread.run(account, bells[account]).then(() => finished.push(account))
  const runs = (['busy', 'busy', 'busy', 'quiet'] as const).map(run)
  const isAlone = options.threads === 1
  // Nobody rings for the busy account before the quiet one has finished.
  if (!isAlone) await runs.at(-1)
  ring(bells.busy)
  await Promise.all(runs)
  expect(finished).toEqual(isAlone ? ['busy', 'quiet', 'busy', 'busy'] : ['quiet', 'busy', 'busy', 'busy'])
})

test('a run that takes too long ends as soon as another account waits', async () => {
  const thread = startSleeper({ threads: 1, sharedDeadlineMs: 100 })
  // This run loads the thread. A thread's first run gets 60,000 ms extra for loading, which would
  // also put off the 100 ms deadline tested below.
  await thread.run('endless', ring(newBell()))
  const endless = thread.run('endless', newBell())
  expect(await thread.run('other', ring(newBell()))).toBe('awake')
  expect(await endless).toMatchObject({ wasTooSlow: true })
})
