/*
 * Checks how the scheduler queues, replaces, times out and refuses tasks, using an executor whose
 * promises the tests settle by hand. With one place, the second task has to wait, so each test
 * decides when a place becomes free.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { createBarColumns } from '#packages/core/bars/BarColumns.ts'
import { emptyScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import { ComputeTaskScheduler } from './ComputeTaskScheduler.ts'

beforeEach(() => speak('en'))
afterEach(() => void vi.useRealTimers())

/**
 * Entries of `started` appear in the order in which the executor is called, so a task that never
 * ran has none.
 */
function openScheduler() {
  const scheduler = new ComputeTaskScheduler({ maxConcurrency: 1, defaultTimeout: 1000 })
  const started: { signal: AbortSignal; finish: () => void }[] = []
  scheduler.registerExecutor('script', {
    execute: (_, signal) =>
      new Promise((resolve) => started.push({ signal, finish: () => resolve(emptyScriptResult()) })),
  })
  const input = { language: 'pine', code: '', candles: createBarColumns(0) } as const
  return {
    scheduler,
    started,
    submit: (id: string) => scheduler.submit({ id, type: 'script', input, priority: 'normal' }),
  }
}

test('of a burst, the running task and the last one are done', async () => {
  const { started, submit } = openScheduler()
  const results = ['a', 'b', 'c'].map(submit)
  // Task c has already thrown out b. Ending a starts c before `results[0]` resumes, so
  // `started[1]` exists by then.
  started[0]!.finish()
  await results[0]
  started[1]!.finish()
  expect((await Promise.all(results)).map(({ status }) => status)).toEqual(['completed', 'cancelled', 'completed'])
})

test('a time-out aborts the task and frees its place, and a late answer is dropped', async () => {
  vi.useFakeTimers()
  const { scheduler, started, submit } = openScheduler()
  const [slow, next] = ['slow', 'next'].map(submit)
  vi.advanceTimersByTime(1000)
  // The time-out has already started `next`, so this loop finishes both: the answer of `slow`
  // comes too late, that of `next` counts.
  for (const task of started) task.finish()
  expect(await slow).toMatchObject({ status: 'timeout', error: 'Task timed out (1000ms)' })
  expect(started[0]!.signal.aborted).toBe(true)
  await next
  expect(scheduler.getMetrics()).toMatchObject({ completed: 1, timedOut: 1 })
})

test('after its end the scheduler knows no type of task', async () => {
  const { scheduler, submit } = openScheduler()
  // Destroying clears the executors but does not block `submit`, so the later task fails at
  // dispatch.
  scheduler.destroy()
  expect(await submit('a')).toMatchObject({ status: 'failed', error: 'Unregistered task type: script' })
})
