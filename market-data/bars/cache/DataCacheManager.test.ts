/*
 * Runs the eviction rules on a fake clock: a cache of ten is filled under one-letter keys, and the
 * letters that survive are read back as a string.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { DataCacheManager } from './DataCacheManager.ts'

const CANDLES = [{ time: 1, open: 1, high: 1, low: 1, close: 1, volume: 1 }]

function openCache(keys: string) {
  vi.useFakeTimers()
  const cache = new DataCacheManager(10)
  onTestFinished(() => {
    cache.dispose()
    vi.useRealTimers()
  })
  const add = (key: string) =>
    cache.set(key, {
      candles: CANDLES,
      timestamp: Date.now(),
      source: 'network',
      accessCount: 1,
      lastAccessTime: Date.now(),
    })
  keys.split('').forEach(add)
  return { cache, add, held: () => keys.replace(/./g, (key) => (cache.get(key) ? key : '')) }
}

test('a full cache drops its least used fifth, and only for a new series', () => {
  const { cache, add, held } = openCache('abcdefghij')
  vi.advanceTimersByTime(1000)
  cache.getCandles('a')
  add('j')
  expect(held()).toBe('abcdefghij')
  // Here a scores 0.6 + 0.4 = 1, j scores 0.3 + 0.4 = 0.7 and the others 0.3. A fifth of ten is
  // two, so b and c go, the first of the equals.
  add('k')
  expect(held()).toBe('adefghij')
})

test('a series goes after half an hour unread or a day in all, unless it is protected', () => {
  const { cache, held } = openCache('abc')
  cache.protect('c')
  const keepReading = (forMs: number) => {
    for (let passedMs = 0; passedMs < forMs; passedMs += 20 * MINUTE_MS) {
      cache.getCandles('b')
      vi.advanceTimersByTime(20 * MINUTE_MS)
    }
    return held()
  }
  // The second run ends 25 hours in, when the hourly sweep first finds b more than a day old.
  expect([keepReading(HOUR_MS), keepReading(24 * HOUR_MS)]).toEqual(['bc', 'c'])
})
