// The one cache under the facade's reads. It lives as long as the page, whoever signs in.
import { HttpError } from '#packages/core/http/HttpError.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { SnapshotCache, SnapshotCooldownError } from './SnapshotCache.ts'

interface CachedRead {
  ttlMs: number
  failureKey?: string
  /** The cooldown after a failure that names no delay of its own. */
  cooldownMs: number
}

let cache = new SnapshotCache()

onStartFresh(() => (cache = new SnapshotCache()))

/** An expired value is never answered, neither after a failure nor during its cooldown. */
export function readCached<Value>(key: string, loader: () => Promise<Value>, read: CachedRead): Promise<Value> {
  return cache.getOrFetch(key, loader, {
    ttlMs: read.ttlMs,
    cooldownKey: read.failureKey,
    cooldownFromError: (failure) => retryDelayOf(failure) ?? read.cooldownMs,
    allowStaleOnError: false,
  })
}

/** How long a failure asks its caller to wait, if it says so. */
export function retryDelayOf(failure: unknown): number | undefined {
  if (failure instanceof SnapshotCooldownError) return failure.until - Date.now()
  return failure instanceof HttpError && failure.retryAfterMs > 0 ? failure.retryAfterMs : undefined
}

export function clearMarketSnapshotCache(prefix?: string): void {
  cache.clearCache(prefix)
}

export function clearMarketSnapshotFailures(prefix?: string): void {
  cache.clearFailures(prefix)
}

export function getNearestMarketSnapshotFailureRemainingMs(failureKeys: readonly string[]): number | null {
  return cache.getNearestFailureRemainingMs(failureKeys)
}
