/*
 * Leaves a global, a setting, an interval, another fetch, a moved clock and fake timers behind,
 * then checks that forgetLastFile clears them all.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { forgetLastFile } from './forgetLastFile.ts'
import { moveClock } from './moveClock.ts'

const HOUR_MS = 3_600_000

test('nothing that a test file leaves behind is there when the next one begins', async () => {
  // Puts the noted fetch back first, since the second call restores that one.
  forgetLastFile()
  const { fetch } = globalThis
  const startMs = Date.now()
  const { eventually } = await import('./eventually.ts')

  Reflect.set(globalThis, 'leftBehind', true)
  process.env['LEFT_BEHIND'] = 'true'
  let ticks = 0
  setInterval(() => ticks++)
  globalThis.fetch = () => Promise.reject(new Error('left behind'))
  // A day's offset is far beyond the hour allowed below, so a clock still moved would fail.
  moveClock({ offsetMs: 24 * HOUR_MS, stepMs: 1 })
  vi.useFakeTimers()
  forgetLastFile()

  expect(vi.isFakeTimers()).toBe(false)
  await sleep(20)
  expect(ticks).toBe(0)
  expect(globalThis).not.toHaveProperty('leftBehind')
  expect(process.env).not.toHaveProperty('LEFT_BEHIND')
  expect(globalThis.fetch).toBe(fetch)
  expect(Date.now() - startMs).toBeLessThan(HOUR_MS)
  expect(new Date().getTime() - startMs).toBeLessThan(HOUR_MS)
  expect((await import('./eventually.ts')).eventually).not.toBe(eventually)
})
