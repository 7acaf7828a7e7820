import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { SnapshotCooldownError } from '#market-data/facade/SnapshotCache.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { fetchInfowayReference, type InfowayParameters } from '#market-data/reference/infoway/InfowayReferenceClient.ts'
import { referenceMetaOf, traditionalRows } from '#market-data/reference/referenceClient.ts'
import { referenceSnapshotCache } from '#market-data/reference/referenceSnapshotCache.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'

/** A user who runs through a list asks for the last instrument only. */
const DELAY_MS = 400
const RETRY_MS = 30_000
const BUSY_WORDS = ['busy', 'rate_limited']

export interface ResearchResource<Data> {
  /** It stays while the same resource loads again. */
  data: Data | undefined
  loading: boolean
  error: unknown
  /** For the user's own wish. It loads again, past fresh copies and the pause after a failure. */
  retry: () => void
  refresh: () => void
  isLoggedIn: boolean
}

interface Loaded<Data> {
  key: string
  data?: Data
  error?: unknown
  isLoading: boolean
}

type Loader<Data> = (signal: AbortSignal, isForced: boolean) => Promise<Data>

interface ResearchOptions {
  pollMs?: number
  /** How long the key must stay the same before it is read. */
  delayMs?: number
  /** Which failures are worth another read after a while. */
  isPassing?: (failure: unknown) => boolean
}

/** Loads what the key names for the signed-in user, again whenever the page becomes visible, and after it was busy. */
export function useResearchResource<Data>(
  resourceKey: string,
  enabled: boolean,
  loader: Loader<Data>,
  { pollMs, delayMs = DELAY_MS, isPassing = isBusyOrRateLimited }: ResearchOptions = {},
): ResearchResource<Data> {
  const userId = useAuthStore((auth) => auth.user?.id ?? '')
  const isLoggedIn = useAuthStore((auth) => auth.isLoggedIn)
  const key = `${userId}:${resourceKey}`
  const isActive = enabled && isLoggedIn
  const [loaded, setLoaded] = useState<Loaded<Data>>({ key: '', isLoading: false })
  const [attempt, setAttempt] = useState(0)
  const isForced = useRef(false)
  const load = useEffectEvent((signal: AbortSignal) => {
    const forced = isForced.current
    isForced.current = false
    return loader(signal, forced)
  })

  useEffect(() => {
    if (!isActive || pageVisibility.isPageHidden()) return undefined
    const reading = new Slot()
    const settle = (result: Pick<Loaded<Data>, 'data' | 'error'>) =>
      setLoaded((before) => ({ ...(before.key === key && { data: before.data! }), ...result, key, isLoading: false }))
    const start = () => {
      if (pageVisibility.isPageHidden()) return
      setLoaded((before) => ({ ...(before.key === key && { data: before.data! }), key, isLoading: true }))
      const read = readThroughOutage(
        (signal) => load(signal),
        (data) => settle({ data }),
        (error) => settle({ error }),
      )
      reading.set(read)
    }
    const timer = setTimeout(start, delayMs)
    return releaseAll(reading, () => clearTimeout(timer))
  }, [isActive, key, attempt, delayMs])

  const refresh = useCallback(() => setAttempt((count) => count + 1), [])
  const retry = useCallback(() => {
    referenceSnapshotCache.clearFailures()
    isForced.current = true
    refresh()
  }, [refresh])
  useEffect(() => {
    if (!isActive) return undefined
    const onVisible = pageVisibility.onChange(() => !pageVisibility.isPageHidden() && refresh())
    return pollMs ? releaseAll(onVisible, startVisibilityAwarePoll(refresh, pollMs)) : onVisible
  }, [isActive, pollMs, refresh])

  const isCurrent = isActive && loaded.key === key
  const error = isCurrent ? loaded.error : undefined
  useRetry(error !== undefined && isPassing(error) ? error : undefined, refresh)
  return {
    data: isCurrent ? loaded.data : undefined,
    loading: isActive && (!isCurrent || loaded.isLoading),
    error,
    retry,
    refresh,
    isLoggedIn,
  }
}

/** A dataset of the research source, by its parameters in any order. */
export function useInfowayReference(
  type: string,
  params: InfowayParameters,
  enabled: boolean,
): ResearchResource<ReferenceRow[]> & { stale: boolean } {
  const pairs = Object.entries(params).sort(([first], [second]) => first.localeCompare(second))
  const resource = useResearchResource(`${type}:${JSON.stringify(pairs)}`, enabled, (signal, forceRefresh) =>
    fetchInfowayReference(type, params, { signal, forceRefresh }),
  )
  const { locale } = useI18n()
  const { data: answer, refresh } = resource
  const data = useMemo(() => (answer && locale === 'zh-TW' ? traditionalRows(answer) : answer), [answer, locale])
  const sectionErrors = Object.values(fieldsOf(data?.[0]?.['errors']))
  useRetry(sectionErrors.some((error) => BUSY_WORDS.includes(String(error))) ? data : undefined, refresh)
  return { ...resource, data, stale: data !== undefined && referenceMetaOf(data)?.quality === 'stale' }
}

/** The source has too much to do now, and may answer later. */
export function isBusyOrRateLimited(failure: unknown): boolean {
  const error = failure instanceof SnapshotCooldownError ? failure.cause : failure
  if (error instanceof HttpError && [429, 503].includes(error.status)) return true
  return error instanceof Error && BUSY_WORDS.includes(error.message)
}

/** Reads again some time after each answer that failed, which is another object each time. */
function useRetry(failure: unknown, refresh: () => void): void {
  useEffect(() => {
    if (failure === undefined) return undefined
    const timer = setTimeout(() => !pageVisibility.isPageHidden() && refresh(), RETRY_MS)
    return () => clearTimeout(timer)
  }, [failure, refresh])
}
