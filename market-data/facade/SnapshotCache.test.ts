/*
 * Drives a SnapshotCache through expiry, failure, cooldown, abort and rate limiting on a fake
 * clock. Each test builds its own cache, so no entry or cooldown carries over, and most move time
 * by hand to a chosen point. The loaders' results show whether a read was started or answered from
 * what the cache holds.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { expectReturn, watchReachability } from '#services/http/reachability.ts'
import { SnapshotCache, SnapshotCooldownError } from './SnapshotCache.ts'

const DOWN = new Error('down')
const fail = () => Promise.reject(DOWN)
const answer = (value: string) => () => Promise.resolve(value)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a value is read once for all callers until it expires or its prefix is cleared', async () => {
  const cache = new SnapshotCache()
  let reads = 0
  const read = (key: string) => cache.getOrFetch(key, () => Promise.resolve(++reads), { ttlMs: 1000 })
  // Each call runs synchronously until its read is registered, so the second a:1 joins the first
  // and only two loads start.
  expect(await Promise.all([read('a:1'), read('a:1'), read('b:1')])).toEqual([1, 1, 2])
  cache.clearCache('a:')
  expect([await read('a:1'), await read('b:1')]).toEqual([3, 2])
  // A value that lives 1000 ms is already expired after exactly 1000.
  vi.advanceTimersByTime(1000)
  expect(await read('b:1')).toBe(4)
})

test('a failure cools its key down, and an expired value stands in where that is allowed', async () => {
  const cache = new SnapshotCache()
  // With ttlMs 0 a value expires at once but stays stored, so it can still stand in.
  const options = { ttlMs: 0, cooldownMs: 30_000, cooldownKey: 'group', onStaleFallback: vi.fn() }
  await cache.getOrFetch('a', answer('old'), options)
  expect(await cache.getOrFetch('a', fail, options)).toBe('old')
  expect(options.onStaleFallback).toHaveBeenCalledExactlyOnceWith('old')

  vi.advanceTimersByTime(10_000)
  expect(cache.getNearestFailureRemainingMs(['other', 'group'])).toBe(20_000)
  await expect(cache.getOrFetch('a', answer('new'), { ...options, allowStaleOnError: false })).rejects.toMatchObject({
    cause: DOWN,
  })
  const forced = { ...options, forceRefresh: true }
  // Key b has no old value and shares the cooldown of a. Forcing skips that cooldown only when the
  // read has no rate limit group.
  await expect(cache.getOrFetch('b', answer('new'), { ...forced, referenceRateLimitKey: 'r' })).rejects.toThrow(
    SnapshotCooldownError,
  )
  expect(await cache.getOrFetch('b', answer('new'), forced)).toBe('new')
  expect(cache.getNearestFailureRemainingMs(['group'])).toBeNull()
})

// The service's return ends the cooldown after one 503, but a 429 is a refusal and waits out its
// full 60 s.
test.each([
  { status: 503, failures: 1, outcome: 'read again' },
  { status: 503, failures: 2, outcome: 'still cooling' },
  { status: 429, failures: 1, outcome: 'still cooling' },
])('a key that failed with $status $failures times beside a well service is $outcome', async (row) => {
  const { status, failures, outcome } = row
  vi.stubGlobal('window', new EventTarget())
  onTestFinished(() => void vi.unstubAllGlobals())
  const respond = async () => new Response()
  onTestFinished(watchReachability({ data: respond, operations: respond }))
  const cache = new SnapshotCache()
  const options = { ttlMs: 0, cooldownMs: 60_000 }
  const refuse = () => Promise.reject(new HttpError('refused', { status }))
  // A second failure needs a second real read, which the return allows after 10 s. It starts a new
  // cooldown that the next 10 s do not end.
  for (let failed = 0; failed < failures; failed++) {
    await cache.getOrFetch('a', refuse, options).catch(() => {})
    expectReturn()
    await vi.advanceTimersByTimeAsync(10_000)
  }
  expect(await cache.getOrFetch('a', answer('read again'), options).catch(() => 'still cooling')).toBe(outcome)
})

test("one caller's abort fails nobody else", async () => {
  const cache = new SnapshotCache()
  const controller = new AbortController()
  const options = { ttlMs: 0, cooldownMs: 1000 }
  const first = cache.getOrFetch('a', () => delay(100, controller.signal), { ...options, signal: controller.signal })
  // Joins the first read. Its abort starts no cooldown, so the retry with this caller's own loader
  // goes through.
  const second = cache.getOrFetch('a', answer('own'), options)
  controller.abort()
  expect(await Promise.allSettled([first, second])).toMatchObject([
    { reason: { name: 'AbortError' } },
    { value: 'own' },
  ])
})

test('the 61st read of a group in a minute waits for its turn', async () => {
  const cache = new SnapshotCache()
  const loader = vi.fn(answer('value'))
  for (let n = 0; n < 61; n++) void cache.getOrFetch(`key${n}`, loader, { ttlMs: 0, referenceRateLimitKey: 'r' })
  // The oldest start leaves the window at exactly 60,000 ms, so the last millisecond frees a
  // place.
  await vi.advanceTimersByTimeAsync(59_999)
  expect(loader).toHaveBeenCalledTimes(60)
  await vi.advanceTimersByTimeAsync(1)
  expect(loader).toHaveBeenCalledTimes(61)
})
