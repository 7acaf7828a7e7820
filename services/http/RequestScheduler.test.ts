/*
 * Runs the scheduler on a fake clock and compares the exact milliseconds at which tasks start.
 * Most schedulers here have a single slot, so each start time shows the order, the hold and the
 * spacing directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { delay } from '#packages/core/lifetime/abort.ts'
import { RequestScheduler, resolveRequestPriority, type RequestPriority } from './RequestScheduler.ts'

// The clock starts at 0, so a scheduler's page age and the recorded times share one origin.
beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

/** Enqueues tasks of 100 ms each, and returns the times at which they started. */
async function startTimes(scheduler: RequestScheduler, priorities: RequestPriority[]): Promise<number[]> {
  const task = async () => {
    const startedAt = Date.now()
    await delay(100)
    return startedAt
  }
  const starts = Promise.all(priorities.map((priority) => scheduler.enqueue(task, priority)))
  let hasEnded = false
  void starts.then(() => (hasEnded = true))
  // Not all timers: an earlier test file may have left a request behind, whose time limit would move the clock on.
  while (!hasEnded) await vi.advanceTimersToNextTimerAsync()
  return starts
}

test('six run at once, the rest follow with a gap, and a high task needs no slot', async () => {
  // The six slots free up at 100 and each completion tries again 50 ms later, so both waiting
  // tasks start at 150.
  const starts = await startTimes(new RequestScheduler(), [...Array<RequestPriority>(8).fill('normal'), 'high'])
  expect(starts).toEqual([0, 0, 0, 0, 0, 0, 150, 150, 0])
})

test('low tasks wait for the start of the page to pass, and then for every normal one', async () => {
  const scheduler = new RequestScheduler(1)
  // The normal task overtakes the queued low one, which waits until the page is 1500 ms old.
  expect(await startTimes(scheduler, ['low', 'normal'])).toEqual([1500, 0])
  // The first low task finds a free slot at 1600. Both normal tasks then go ahead of the second
  // low one.
  expect(await startTimes(scheduler, ['low', 'low', 'normal', 'normal'])).toEqual([1600, 2050, 1750, 1900])
})

// The second start is the first plus 100 ms of work plus the spacing. Six limits give 50 * 2^5 =
// 1600, hence 11,700. A high task waits 2000 ms at most.
test.each([
  { limits: [0], starts: [500, 650, 500] },
  { limits: [0, 0], starts: [1000, 1200, 1000] },
  { limits: [8000], starts: [8000, 8150, 2000] },
  { limits: [0, 0, 0, 0, 0, 0], starts: [10_000, 11_700, 2000] },
])('after the rate limits $limits, two normal tasks and a high one start at $starts', async ({ limits, starts }) => {
  const scheduler = new RequestScheduler(1)
  for (const retryAfterMs of limits) scheduler.report429(retryAfterMs)
  expect(await startTimes(scheduler, ['normal', 'normal', 'high'])).toEqual(starts)
})

test('successes take the back-off down again, faster from the third on', async () => {
  const scheduler = new RequestScheduler(1)
  // The step goes 5, 4, 3, then 1, as the third success takes off two. The spacing falls to 100
  // ms, but the hold of 10 seconds stays.
  for (let count = 0; count < 5; count++) scheduler.report429()
  for (let count = 0; count < 3; count++) scheduler.reportSuccess()
  expect(await startTimes(scheduler, ['normal', 'normal'])).toEqual([10_000, 10_200])
})

test('a task that throws fails its own caller and frees its slot', async () => {
  const scheduler = new RequestScheduler(1)
  const broken = () => {
    // It throws before there is a promise, which the scheduler must still turn into a rejection.
    throw new Error('broken')
  }
  await expect(scheduler.enqueue(broken)).rejects.toThrow('broken')
  await startTimes(scheduler, ['normal'])
  expect({ active: scheduler.active, pending: scheduler.pending }).toEqual({ active: 0, pending: 0 })
})

// An export of the watchlist matches a normal and a low word, and the earlier row wins. The last
// path matches none and gets the default.
test.each([
  ['/api/v1/scripts/sync', 'low'],
  ['/api/v1/users/sync', 'normal'],
  ['/api/v1/users/login/code', 'high'],
  ['/api/v1/watchlist/export', 'normal'],
  ['/api/v1/review/canvases', 'normal'],
])('%s is %s', (path, priority) => {
  expect(resolveRequestPriority(path)).toBe(priority)
})
