import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import {
  cachedWhenComplete,
  dropReviewCache,
  readReviewCache,
  REVIEW_CACHE_TTL_MS,
  writeReviewCache,
} from '#market-data/end-of-day/reviewCache.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { needsLogin, toReviewFailure, type ReviewFailure } from './failures.ts'

/** What a source has answered. */
export interface Loaded<Value> {
  value: Value
  /** The parts that could not be read. */
  failures: ReviewFailure[]
  /** The figures are of an earlier day than the one asked for, which has not come out yet. */
  isLate?: boolean
  /** When the figures change next, in milliseconds. Final figures never do. */
  nextAtMs?: number | null
  /** The whole answer, while some of its sources are still being read. Until then nothing counts as missing. */
  rest?: Promise<Loaded<Value>>
}

/** What a screen may say about its figures. */
export interface ReviewDataState {
  /** "stale" shows older figures, because the new ones could not be read. */
  status: 'warming' | 'ready' | 'partial' | 'stale' | 'error'
  failures: ReviewFailure[]
}

export interface ReviewData<Value> {
  value: Value | undefined
  isLoading: boolean
  dataState: ReviewDataState
  reload: () => void
}

interface Shown<Value> {
  key: string
  loaded?: Loaded<Value> | undefined
  failure?: ReviewFailure | undefined
}

interface ReviewDataOptions {
  /** Figures of an earlier key with the same series stay in view until the new ones arrive. */
  series?: string
  ttlMs?: number
}

const FIRST_RETRY_MS = 5 * SECOND_MS
const LONGEST_RETRY_MS = 5 * MINUTE_MS
const SOONEST_REFRESH_MS = 15 * SECOND_MS

/**
 * Figures of the review, by a key that names all they depend on. What the page has read before shows at once and without
 * a request. What is incomplete or late is asked for again, at growing intervals, until nothing is missing. What only
 * lacks an account waits for the sign-in. Without a key, nothing is loaded.
 */
export function useReviewData<Value>(
  key: string | null,
  load: () => Promise<Loaded<Value>>,
  { series, ttlMs = REVIEW_CACHE_TTL_MS }: ReviewDataOptions = {},
): ReviewData<Value> {
  const known = useMemo(() => (key ? readKnown<Value>(key) : undefined), [key])
  const [last, setLast] = useState<Shown<Value> & { series?: string | undefined }>()
  const [attempt, setAttempt] = useState(0)
  const loadNow = useEffectEvent(load)
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)

  useEffect(() => {
    if (!key) return undefined
    const timer = new Timer()
    let [isCurrent, tries] = [true, 0]
    // While nobody sees the page, nothing is asked. What has fallen due runs as soon as it shows again.
    let isDue = false
    const runWhenSeen = () => {
      isDue = pageVisibility.isPageHidden()
      if (!isDue) run()
    }
    const stopWatching = pageVisibility.onChange(() => {
      if (isDue) runWhenSeen()
    })
    const returnRetry = new ReturnRetry(() => {
      timer.clear()
      run()
    })
    const retryLater = () => timer.start(Math.min(FIRST_RETRY_MS * 2 ** tries++, LONGEST_RETRY_MS), runWhenSeen)
    const follow = (loaded: Loaded<Value>) => {
      if (hasPassingFailure(loaded)) returnRetry.wait()
      else returnRetry.reset()
      const next = nextReadOf(loaded)
      if (next === 'soon') retryLater()
      else if (next) timer.startAt(Math.max(Date.now() + SOONEST_REFRESH_MS, next), runWhenSeen)
    }
    const take = (loaded: Loaded<Value>): void => {
      writeReviewCache(isFinal(loaded) ? key : unfinishedKey(key), loaded, ttlMs)
      loaded.rest?.then(take, fail)
      if (!isCurrent) return
      setLast({ key, series, loaded })
      if (!loaded.rest) follow(loaded)
    }
    const fail = (error: unknown): void => {
      if (!isCurrent) return
      const failure = toReviewFailure(key, error)
      setLast((before) => {
        const isOfSeries = before?.key === key || (series !== undefined && before?.series === series)
        return { key, series, failure, loaded: (isOfSeries ? before?.loaded : undefined) ?? readKnown(key) }
      })
      returnRetry.after(error)
      if (!needsLogin([failure])) retryLater()
    }
    function run(): void {
      const asked = cachedWhenComplete(key!, ttlMs, async () => {
        const value = await loadNow()
        return { value, isComplete: isFinal(value) }
      })
      asked.then(take, fail)
    }
    const atHand = attempt === 0 ? readKnown<Value>(key) : undefined
    if (atHand && isWhole(atHand)) follow(atHand)
    else run()
    return () => {
      isCurrent = false
      returnRetry.dispose()
      timer.clear()
      stopWatching()
    }
  }, [key, series, ttlMs, attempt, isSignedIn])

  const own = last?.key === key ? last : undefined
  const earlier = series !== undefined && last?.series === series ? last.loaded : undefined
  const loaded = own?.loaded ?? known ?? earlier
  const isLoading = key !== null && !own && !known
  return {
    value: key === null ? undefined : loaded?.value,
    isLoading,
    dataState: stateOf(loaded, own?.failure),
    reload() {
      if (key) dropReviewCache(key)
      setAttempt((count) => count + 1)
    },
  }
}

/** When figures are read again: at their next change, or "soon" while something is missing that a sign-in doesn't bring. */
export function nextReadOf(loaded: Omit<Loaded<unknown>, 'value'>): 'soon' | number | null | undefined {
  return loaded.isLate || hasPassingFailure(loaded) ? 'soon' : loaded.nextAtMs
}

function hasPassingFailure({ failures }: Pick<Loaded<unknown>, 'failures'>): boolean {
  return failures.some((failure) => !needsLogin([failure]))
}

function stateOf(loaded: Loaded<unknown> | undefined, failure: ReviewFailure | undefined): ReviewDataState {
  if (failure) return { status: loaded ? 'stale' : 'error', failures: [failure] }
  if (!loaded) return { status: 'warming', failures: [] }
  const { failures, rest } = loaded
  return { status: failures.length > 0 ? 'partial' : rest ? 'warming' : 'ready', failures }
}

function isWhole({ failures, isLate, rest }: Loaded<unknown>): boolean {
  return failures.length === 0 && !isLate && !rest
}

function isFinal(loaded: Loaded<unknown>): boolean {
  return isWhole(loaded) && !loaded.nextAtMs
}

/** Unfinished answers are kept beside the finished ones, so that they show at once but never count as the last word. */
function unfinishedKey(key: string): string {
  return `${key}:unfinished`
}

function readKnown<Value>(key: string): Loaded<Value> | undefined {
  return readReviewCache(key) ?? readReviewCache(unfinishedKey(key))
}
