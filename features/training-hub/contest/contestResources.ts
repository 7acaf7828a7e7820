import { useEffect, useEffectEvent, useRef } from 'react'
import { create } from 'zustand'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { classifyContestError, type ContestError } from './contestErrors.ts'
import { createVisibilityPoller } from './createVisibilityPoller.ts'

const DEFAULT_FRESH_MS = 30 * SECOND_MS
/** After failures the next poll waits longer, up to this. */
const MAX_BACKOFF_MS = 5 * MINUTE_MS

interface ContestEntry {
  data: unknown
  error: ContestError | null
  loading: boolean
  /** When it was last read. */
  updatedAt: number | null
  /** In a row. */
  failures: number
  /** It changed on this page while it was being read. */
  stale: boolean
  /** Raised with each such change. An answer to an earlier one is not stored. */
  version: number
}

interface ContestResources {
  /** Raised when another account takes over. Answers of an earlier epoch are dropped. */
  epoch: number
  entries: Record<string, ContestEntry>
}

type Fetch = () => Promise<unknown>

const EMPTY: ContestEntry = {
  data: null,
  error: null,
  loading: false,
  updatedAt: null,
  failures: 0,
  stale: false,
  version: 0,
}

/** What has been read of contests, by the name that each reader gives its resource. */
export const useContestResources = create<ContestResources>(() => ({ epoch: 0, entries: {} }))

const running = new Map<string, { result: Promise<unknown>; version: number; epoch: number }>()
const fetchers = new Map<string, Fetch>()

onStartFresh(beginEpoch)
useAuthStore.subscribe(({ user }, before) => user?.id !== before.user?.id && beginEpoch())

function beginEpoch(): void {
  running.clear()
  useContestResources.setState(({ epoch }) => ({ epoch: epoch + 1, entries: {} }))
}

const entryOf = (key: string) => useContestResources.getState().entries[key] ?? EMPTY

function change(key: string, changes: Partial<ContestEntry>): void {
  useContestResources.setState(({ entries }) => ({ entries: { ...entries, [key]: { ...entryOf(key), ...changes } } }))
}

/** For whoever changes a resource on this page. What is being read by then is read again. */
export function outdateContestEntry(key: string): void {
  change(key, { version: entryOf(key).version + 1 })
}

interface LoadOptions {
  force?: boolean
  maxAgeMs?: number
}

/** Resolves with null when nothing could be read. It never rejects: the failure stands in the entry. */
export function loadContestEntry(key: string, fetch: Fetch, { force = false, maxAgeMs }: LoadOptions = {}) {
  const { data, updatedAt, stale, version } = entryOf(key)
  const isFresh = updatedAt !== null && maxAgeMs !== undefined && Date.now() - updatedAt < maxAgeMs
  if (!force && data !== null && !stale && isFresh) return Promise.resolve(data)
  const { epoch } = useContestResources.getState()
  const shared = running.get(key)
  if (shared?.version === version && shared.epoch === epoch) return shared.result
  change(key, { loading: true })
  const load = { version, epoch, result: Promise.resolve().then(fetch) as Promise<unknown> }
  const forget = () => running.get(key) === load && running.delete(key)
  const isOver = () => useContestResources.getState().epoch !== epoch
  load.result = load.result.then(
    (value) => {
      forget()
      if (isOver()) return null
      if (entryOf(key).version !== version) {
        change(key, { loading: false, stale: true })
        const again = fetchers.get(key)
        if (again) void loadContestEntry(key, again, { force: true })
        return null
      }
      change(key, { data: value, error: null, loading: false, stale: false, updatedAt: Date.now(), failures: 0 })
      return value
    },
    (failure: unknown) => {
      forget()
      if (isOver()) return null
      const failed = { error: classifyContestError(failure), failures: entryOf(key).failures + 1 }
      change(key, { loading: false, ...(!isAbortError(failure) && failed) })
      return null
    },
  )
  running.set(key, load)
  return load.result
}

interface ResourceOptions {
  enabled?: boolean
  /** How often to read it anew, by what it was last. */
  poll?: (data: unknown) => number | null
  freshMs?: number
}

/** Keeps a resource of a contest up to date while a screen shows it. Without a key, nothing is asked. */
export function useContestResource(
  key: string | null,
  fetch: Fetch,
  { enabled = true, poll, freshMs = DEFAULT_FRESH_MS }: ResourceOptions = {},
) {
  const { epoch, entries } = useContestResources()
  const entry = (key !== null && entries[key]) || EMPTY
  const read = useEffectEvent(fetch)
  const intervalMs = useEffectEvent(() => poll?.(key === null ? null : entryOf(key).data) ?? null)
  const poller = useRef<ReturnType<typeof createVisibilityPoller>>(null)

  useEffect(() => {
    if (!enabled || key === null) return undefined
    const load = () => read()
    fetchers.set(key, load)
    const created = createVisibilityPoller({
      run: () => {
        const interval = intervalMs()
        return loadContestEntry(key, load, interval === null ? { force: true } : { maxAgeMs: Math.floor(interval / 2) })
      },
      nextDelayMs: () => {
        const interval = intervalMs()
        return interval && Math.min(Math.max(interval, MAX_BACKOFF_MS), interval * 2 ** entryOf(key).failures)
      },
    })
    poller.current = created
    void loadContestEntry(key, load, { maxAgeMs: freshMs }).then(created.rearm)
    return () => {
      created.stop()
      if (fetchers.get(key) === load) fetchers.delete(key)
    }
  }, [key, enabled, epoch, freshMs])
  useEffect(() => poller.current?.rearm(), [entry.updatedAt, entry.failures])

  const { data, loading, error, updatedAt } = entry
  const isWaiting = enabled && key !== null && !error
  return {
    data,
    error,
    updatedAt,
    loading: data === null && (loading || isWaiting),
    refreshing: data !== null && loading,
    refresh: async () => (key === null ? null : loadContestEntry(key, fetch, { force: true })),
  }
}
