import { afterEach, expect, test, vi } from 'vitest'
import { importUntilLoaded } from './importWithRecovery.ts'

afterEach(() => vi.useRealTimers())

test('a part that starts unseen outlasts an outage of the network', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let isOnline = false
  const part = importUntilLoaded(() => (isOnline ? Promise.resolve('part') : Promise.reject(new Error('offline'))))
  await vi.advanceTimersByTimeAsync(60_000)
  isOnline = true
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await part).toBe('part')
})
