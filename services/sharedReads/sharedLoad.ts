import { createAbortError } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { SharedWork } from './SharedWork.ts'

/** How long screens that open one after another may share an answer. */
export const SHARED_LOAD_MAX_AGE_MS = 5000

const ABORT_MESSAGE = 'aborted'

export interface SharedLoaderOptions<Value> {
  /** A value that fails this test reaches its waiters but is not kept. */
  cacheable?: (value: Value) => boolean
  /** Without an age, only loads that overlap are shared. */
  defaultMaxAgeMs?: number
}

export interface SharedLoadOptions {
  /** Asks again, whatever is at hand or under way. */
  fresh?: boolean
  maxAgeMs?: number
}

export interface SharedLoader<Value> {
  load(
    key: string,
    signal: AbortSignal | null | undefined,
    run: (signal: AbortSignal) => Promise<Value>,
    options?: SharedLoadOptions,
  ): Promise<Value>
  /** Forgets the key, or all keys. A running load goes on for those who wait for it. */
  invalidate(key?: string): void
  /** Forgets the key, or all keys, and aborts what is still running. */
  reset(key?: string): void
}

interface Entry<Value> {
  accountKey: string
  startedAtMs: number
  work: SharedWork<Value>
  settled?: { value: Value }
}

const loaders = new Set<{ reset(): void }>()

useAuthStore.subscribe((state, previous) => {
  if (state.user?.id !== previous.user?.id || state.isLoggedIn !== previous.isLoggedIn) resetAllLoaders()
})
onStartFresh(resetAllLoaders)

/** Names whose data a load belongs to. */
function currentAccountKey(): string {
  const { isLoggedIn, user } = useAuthStore.getState()
  return isLoggedIn ? user?.id || 'user' : 'guest'
}

/**
 * Makes a loader for the life of the page. Overlapping loads of a key share one call, and a loaded value is served
 * again for a short while, but never to another account than the one it was loaded for.
 */
export function createSharedLoader<Value>(options: SharedLoaderOptions<Value> = {}): SharedLoader<Value> {
  const { cacheable = () => true, defaultMaxAgeMs = 0 } = options
  const entries = new Map<string, Entry<Value>>()

  function begin(key: string, run: (signal: AbortSignal) => Promise<Value>): Entry<Value> {
    const startedAtMs = Date.now()
    const work = new SharedWork<Value>(({ signal }) => run(signal))
    const entry: Entry<Value> = { accountKey: currentAccountKey(), startedAtMs, work }
    const forget = () => {
      if (entries.get(key) === entry) entries.delete(key)
    }
    const keep = (value: Value) => {
      if (cacheable(value)) entry.settled = { value }
      else forget()
    }
    entries.set(key, entry)
    work.signal.addEventListener('abort', forget)
    work.result.then(keep, forget)
    return entry
  }

  const loader: SharedLoader<Value> = {
    async load(key, signal, run, { fresh = false, maxAgeMs = defaultMaxAgeMs } = {}) {
      if (signal?.aborted) throw createAbortError(ABORT_MESSAGE)
      const entry = entries.get(key)
      if (entry && !fresh && entry.accountKey === currentAccountKey()) {
        if (!entry.settled) return entry.work.wait(signal, ABORT_MESSAGE)
        if (maxAgeMs > 0 && Date.now() - entry.startedAtMs <= maxAgeMs) return entry.settled.value
      }
      return begin(key, run).work.wait(signal, ABORT_MESSAGE)
    },
    invalidate(key) {
      if (key === undefined) entries.clear()
      else entries.delete(key)
    },
    reset(key) {
      const ended = key === undefined ? [...entries.values()] : [entries.get(key)]
      loader.invalidate(key)
      for (const entry of ended) entry?.work.abort()
    },
  }
  loaders.add(loader)
  return loader
}

function resetAllLoaders(): void {
  for (const loader of loaders) loader.reset()
}
