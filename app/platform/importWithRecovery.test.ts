/*
 * Drives the retry loop through a simulated outage with fake timers, and the verdict on a nameless
 * failure through a stubbed `fetch`. No real file is imported.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { importUntilLoaded, importWithRecovery, UnrecoverableImportError } from './importWithRecovery.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a part that starts unseen outlasts an outage of the network', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let isOnline = false
  const part = importUntilLoaded(() => (isOnline ? Promise.resolve('part') : Promise.reject(new Error('offline'))))
  // Tries at 0, 10 and so on up to 60 seconds all fail. The one at 70 seconds falls into the next
  // advance and succeeds.
  await vi.advanceTimersByTimeAsync(60_000)
  isOnline = true
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await part).toBe('part')
})

test.each([
  { server: 'is there', answer: async () => new Response(), isGone: true },
  { server: 'is away', answer: () => Promise.reject(new TypeError('Load failed')), isGone: false },
])('a file that Safari names to nobody counts as gone when the server $server: $isGone', async ({ answer, isGone }) => {
  vi.stubGlobal('fetch', answer)
  // It rejects on the retry too, so the answer for the start page alone decides the outcome.
  const load = () => Promise.reject(new TypeError('Importing a module script failed.'))
  const failure = await importWithRecovery(load).catch((error: unknown) => error)
  expect(failure instanceof UnrecoverableImportError).toBe(isGone)
})
