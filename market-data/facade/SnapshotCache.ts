import { t } from '#app/i18n/i18n.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { createAbortError, delay, isAbortError, throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { awaitReturn, type AwaitedReturn } from '#services/http/reachability.ts'
import { isUnanswered } from '#services/http/readThroughOutage.ts'

const CACHE_BOUND = 300
const FAILURE_BOUND = 200
const RATE_WINDOW_MS = 60_000
const STARTS_PER_WINDOW = 60

interface SnapshotReadOptions<Value> {
  ttlMs: number
  /** Several keys may share one cooldown. The default is the key itself. */
  cooldownKey?: string
  cooldownMs?: number
  /** A cooldown that this returns takes precedence over `cooldownMs`. */
  cooldownFromError?: (failure: Error) => number | undefined
  /** Unless this is false, an expired value answers after a failure and during a cooldown. */
  allowStaleOnError?: boolean
  onStaleFallback?: (value: Value) => void
  /** Skips a fresh value, and also the cooldown unless the read is rate limited. */
  forceRefresh?: boolean
  /** The reads of one group start at most 60 times a minute. Further ones wait. */
  referenceRateLimitKey?: string
  signal?: AbortSignal | undefined
}

const log = createLogger('SnapshotCache')

/** Its `cause` is the failure that started the cooldown. */
export class SnapshotCooldownError extends Error {
  override readonly name = 'SnapshotCooldownError'

  constructor(
    readonly until: number,
    cause: Error,
  ) {
    super(t('dataUi.snapshot.cooldown'), { cause })
  }
}

/**
 * A cache of reads by key. `getOrFetch` answers a fresh value, joins a read that is under way, or starts one. After a
 * failure the key cools down: its reads fail at once and spare the service. Lifetimes and cooldowns are the caller's,
 * and so is using one key for one type of value.
 */
export class SnapshotCache {
  /** The entries are in the order in which they were stored, and so are the failures. */
  private readonly cache = new Map<string, { value: unknown; expiresAt: number }>()
  private readonly inflight = new Map<string, { value: Promise<unknown>; signal: AbortSignal | undefined }>()
  private readonly failures = new Map<string, { until: number; error: Error; serviceReturn: AwaitedReturn }>()
  private readonly referenceStarts = new Map<string, number[]>()

  async getOrFetch<Value>(
    key: string,
    loader: () => Promise<Value>,
    options: SnapshotReadOptions<Value>,
  ): Promise<Value> {
    const { cooldownKey = key, forceRefresh, referenceRateLimitKey, signal } = options
    const stored = this.cache.get(key)
    if (stored && !forceRefresh && stored.expiresAt > Date.now()) return stored.value as Value

    const failure = this.coolingFailure(cooldownKey)
    if (failure && (!forceRefresh || referenceRateLimitKey)) {
      return this.staleValueOr(new SnapshotCooldownError(failure.until, failure.error), key, options)
    }

    let read = this.inflight.get(key)
    if (!read) {
      read = { value: this.load(key, loader, options).finally(() => this.inflight.delete(key)), signal }
      this.inflight.set(key, read)
    }
    try {
      return (await read.value) as Value
    } catch (error) {
      // The caller who started the read has aborted it, but this one still wants the value.
      if (read.signal?.aborted && !signal?.aborted) return this.getOrFetch(key, loader, options)
      throw error
    }
  }

  /** Reads that are under way are not affected. */
  clearCache(prefix = ''): void {
    for (const key of this.cache.keys()) if (key.startsWith(prefix)) this.cache.delete(key)
  }

  clearFailures(prefix = ''): void {
    for (const key of this.failures.keys()) if (key.startsWith(prefix)) this.failures.delete(key)
  }

  /** Returns null when none of the keys is cooling down. */
  getNearestFailureRemainingMs(cooldownKeys: readonly string[]): number | null {
    const remaining = cooldownKeys
      .map((key) => this.coolingFailure(key))
      .filter((failure) => failure !== undefined)
      .map(({ until }) => until - Date.now())
    return remaining.length > 0 ? Math.min(...remaining) : null
  }

  /** A service that has come back since is asked at once, but not after a refusal, such as that it was asked too often. */
  private coolingFailure(cooldownKey: string) {
    const failure = this.failures.get(cooldownKey)
    if (!failure || failure.until <= Date.now()) return undefined
    const isRefusal = failure.error instanceof HttpError && !isUnanswered(failure.error)
    return isRefusal || !failure.serviceReturn.hasCome() ? failure : undefined
  }

  private async load<Value>(
    key: string,
    loader: () => Promise<Value>,
    options: SnapshotReadOptions<Value>,
  ): Promise<Value> {
    const { ttlMs, cooldownKey = key, referenceRateLimitKey, signal } = options
    const serviceReturn = awaitReturn(this.failures.get(cooldownKey)?.serviceReturn)
    try {
      if (referenceRateLimitKey) await this.reserveReferenceRequest(referenceRateLimitKey, signal)
      const value = await loader()
      storeWithin(CACHE_BOUND, this.cache, key, { value, expiresAt: Date.now() + ttlMs }, (entry) => entry.expiresAt)
      this.failures.delete(cooldownKey)
      return value
    } catch (thrown) {
      // An abort says nothing about the service, so it starts no cooldown.
      if (signal?.aborted || isAbortError(thrown)) throw createAbortError()
      const error = thrown instanceof Error ? thrown : new Error(messageOf(thrown), { cause: thrown })
      const cooldownMs = options.cooldownFromError?.(error) ?? options.cooldownMs ?? 0
      if (cooldownMs > 0) {
        storeWithin(
          FAILURE_BOUND,
          this.failures,
          cooldownKey,
          { until: Date.now() + cooldownMs, error, serviceReturn },
          (entry) => entry.until,
        )
        log.info(`[cooldown] ${cooldownKey} ${cooldownMs}ms`)
      }
      return this.staleValueOr(error, key, options)
    }
  }

  private staleValueOr<Value>(failure: Error, key: string, options: SnapshotReadOptions<Value>): Value {
    const stored = this.cache.get(key)
    if (!stored || options.allowStaleOnError === false) throw failure
    options.onStaleFallback?.(stored.value as Value)
    return stored.value as Value
  }

  private async reserveReferenceRequest(group: string, signal: AbortSignal | undefined): Promise<void> {
    throwIfAborted(signal)
    let starts = this.recentStarts(group)
    while (starts.length >= STARTS_PER_WINDOW) {
      await delay(Math.max(1, starts[0]! + RATE_WINDOW_MS - Date.now()), signal)
      starts = this.recentStarts(group)
    }
    this.referenceStarts.set(group, [...starts, Date.now()])
    if (this.referenceStarts.size <= FAILURE_BOUND) return
    for (const other of this.referenceStarts.keys())
      if (this.recentStarts(other).length === 0) this.referenceStarts.delete(other)
  }

  private recentStarts(group: string): number[] {
    return this.referenceStarts.get(group)?.filter((startMs) => Date.now() - startMs < RATE_WINDOW_MS) ?? []
  }
}

/** Stores an entry as the newest. A map over its bound first loses the entries that have ended, then the oldest. */
function storeWithin<Entry>(
  bound: number,
  entries: Map<string, Entry>,
  key: string,
  entry: Entry,
  endOf: (entry: Entry) => number,
): void {
  entries.delete(key)
  if (entries.size > bound) {
    for (const [other, held] of entries) if (endOf(held) <= Date.now()) entries.delete(other)
    for (const other of entries.keys()) if (entries.size > bound) entries.delete(other)
  }
  entries.set(key, entry)
}
