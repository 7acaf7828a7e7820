/*
 * Checks the order, the width and the refusals of the request queue under fake time, so its pauses
 * can be stepped through to the millisecond. Each test opens its own queue, whose tasks note their
 * names as they start. The tests compare those notes and the queue's counts.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { RequestThrottler, type RequestPriority } from './RequestThrottler.ts'

/** A queue of two, whose tasks take 100 ms. */
function openQueue() {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const queue = new RequestThrottler(2, 50)
  const started: string[] = []
  const add = (name: string, priority?: RequestPriority, signal?: AbortSignal) =>
    queue.enqueue(
      () => {
        started.push(name)
        return new Promise((resolve) => setTimeout(resolve, 100))
      },
      { priority, signal },
    )
  return { queue, started, add }
}

test('the most important task starts first, after a pause, and equals in their order', async () => {
  const { started, add } = openQueue()
  for (const name of ['a', 'b', 'low 1', 'low 2']) void add(name, 'low')
  void add('high', 'high')
  // Both running tasks end at 100 ms and the pause lasts 50, so nothing queued may start before
  // 150.
  await vi.advanceTimersByTimeAsync(149)
  expect(started).toEqual(['a', 'b'])
  // `high` and `low 1` start at 150 and end at 250; `low 2` follows at 300, before the 349 reached
  // here.
  await vi.advanceTimersByTimeAsync(200)
  expect(started.slice(2)).toEqual(['high', 'low 1', 'low 2'])
})

test('urgent tasks pass the queue up to twice its width, and are then first in line', async () => {
  const { queue, started, add } = openQueue()
  for (const name of ['a', 'b', 'waiting']) void add(name, 'high')
  for (const name of ['1', '2', '3']) void add(name, 'urgent')
  // Urgent 1 and 2 raise the running count from two to four, the limit; 3 has to wait, ahead of
  // `waiting`.
  expect([queue.active, queue.pending]).toEqual([4, 2])
  await vi.runAllTimersAsync()
  expect(started).toEqual(['a', 'b', '1', '2', '3', 'waiting'])
})

test('an aborted task never starts, a full queue refuses, and a failing task frees its place', async () => {
  const { queue, started, add } = openQueue()
  await expect(queue.enqueue(() => Promise.reject(new Error('broken')))).rejects.toThrow('broken')
  // Two start and 499 wait, so the task to be aborted takes the last of the 500 waiting places.
  for (let n = 0; n < 501; n++) void add('other')
  const caller = new AbortController()
  const aborted = add('aborted', 'high', caller.signal)
  await expect(add('one too many')).rejects.toBeInstanceOf(Error)
  caller.abort()
  await expect(aborted).rejects.toMatchObject({ name: 'AbortError' })
  await vi.runAllTimersAsync()
  expect([started.length, queue.active, queue.pending]).toEqual([501, 0, 0])
})
