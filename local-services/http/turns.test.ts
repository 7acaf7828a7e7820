/*
 * Runs `every` on fake timers with a step that throws each time: two seconds at 1000 ms must still
 * give two calls.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { every } from './turns.ts'

test('a repeated step that fails, as on a full disk, comes again and ends nothing', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const step = vi.fn(() => {
    throw new Error('The disk is full')
  })
  onTestFinished(every(1000, step))
  vi.advanceTimersByTime(2000)
  expect(step).toHaveBeenCalledTimes(2)
})
