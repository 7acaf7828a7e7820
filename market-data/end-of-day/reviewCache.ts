// Final figures of a trading day never change, so the page keeps them for as long as it is likely to need them.
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'

export const REVIEW_CACHE_TTL_MS = 12 * HOUR_MS

interface Entry {
  /** Absent while only a request is under way. An empty value is a value too. */
  stored?: { value: unknown }
  pending?: Promise<unknown>
  expiresAt: number
}

const entries = new Map<string, Entry>()
onStartFresh(() => entries.clear())

/** Returns the cached value, or loads it. Callers of one key share a request, and a failure is forgotten. */
export function cachedReviewFetch<Value>(key: string, ttlMs: number, load: () => Promise<Value>): Promise<Value> {
  return cachedWhenComplete(key, ttlMs, async () => ({ value: await load(), isComplete: true }))
}

/** Like `cachedReviewFetch`, for a value of which parts may have failed. Such a one is returned, but not kept. */
export function cachedWhenComplete<Value>(
  key: string,
  ttlMs: number,
  load: () => Promise<{ value: Value; isComplete: boolean }>,
): Promise<Value> {
  const known = entries.get(key)
  if (known && known.expiresAt > Date.now()) {
    if (known.stored) return Promise.resolve(known.stored.value as Value)
    return known.pending as Promise<Value>
  }
  const entry: Entry = { expiresAt: Date.now() + ttlMs }
  const forget = () => entries.get(key) === entry && entries.delete(key)
  const pending = load().then(
    ({ value, isComplete }) => {
      if (isComplete) writeReviewCache(key, value, ttlMs)
      else forget()
      return value
    },
    (error: unknown) => {
      forget()
      throw error
    },
  )
  entry.pending = pending
  entries.set(key, entry)
  return pending
}

/** Undefined when nothing is cached, or only being loaded. */
export function readReviewCache<Value>(key: string): Value | undefined {
  const entry = entries.get(key)
  return entry?.stored && entry.expiresAt > Date.now() ? (entry.stored.value as Value) : undefined
}

export function writeReviewCache<Value>(key: string, value: Value, ttlMs: number): Value {
  entries.set(key, { stored: { value }, expiresAt: Date.now() + ttlMs })
  return value
}

export function dropReviewCache(key: string): void {
  entries.delete(key)
}
