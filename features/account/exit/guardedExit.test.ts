/*
 * Checks which steps guardedClose takes for each answer to the exit question, and in what order.
 * The storage, cloud, draft and close callbacks are replaced by steps that record their names and
 * can be told to fail or hang. Fake timers then run through the time limits, and the record is
 * compared as one string.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { useExitGuardStore, type ExitChoice } from './exitGuard.ts'
import { guardedClose } from './guardedExit.ts'

type Step = 'save' | 'discard' | 'store' | 'push' | 'keepalive' | 'close'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// A failed save ends the exit, because the work would be lost. A failed storage skips the push,
// yet the keepalive sync and the closing still follow.
test.each<{ name: string; choice: ExitChoice; hangs?: Step[]; fails?: Step; done: string }>([
  { name: 'saving', choice: 'save', done: 'save store push keepalive close' },
  { name: 'discarding', choice: 'discard', done: 'discard close' },
  { name: 'cancelling', choice: 'cancel', done: '' },
  { name: 'work that cannot be saved', choice: 'save', fails: 'save', done: 'save' },
  { name: 'a storage that fails', choice: 'save', fails: 'store', done: 'save store keepalive close' },
  {
    name: 'a storage and a cloud that hang',
    choice: 'save',
    hangs: ['store', 'push'],
    done: 'save store push keepalive close',
  },
])('closing the window, within four seconds: $name', async ({ choice, hangs, fails, done }) => {
  const steps: Step[] = []
  // The name is recorded before the step fails or hangs, so the record shows steps that began, not
  // steps that succeeded.
  const step = (name: Step) => () => {
    steps.push(name)
    if (name === fails) return Promise.reject(new Error(name))
    return hangs?.includes(name) ? new Promise<void>(() => {}) : Promise.resolve()
  }
  vi.spyOn(persistenceManager, 'flushPendingWrites').mockImplementation(step('store'))
  vi.spyOn(cloudSync, 'pushAllToCloud').mockImplementation(step('push'))
  vi.spyOn(cloudSync, 'flushSync').mockImplementation(() => void steps.push('keepalive'))
  unsavedContentRegistry.register('draft', 'A script', {
    save: step('save'),
    discard: () => void steps.push('discard'),
  })

  const closing = guardedClose(step('close'))
  // guardedClose opens the question before its first wait, so the store already holds the `close`
  // that answers it.
  useExitGuardStore.getState().close(choice)
  // Storage and push may each take 2000 ms, so when both hang the window closes after 2000 + 2000
  // = 4000.
  await vi.advanceTimersByTimeAsync(4000)
  expect(steps.join(' ')).toBe(done)
  // The promise must give true exactly when the window was closed, which is the last step of each
  // such row.
  expect(await closing).toBe(done.endsWith('close'))
})
