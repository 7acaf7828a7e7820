/*
 * Caches screen catalogs in memory by market and language, and offers them to components as a
 * loading, ready or error state. `loadScreenCatalog` stores the promise at once, so calls made
 * during a request share it. The hook reads through the same cache, and can therefore show a
 * loaded catalog on its first render without a loading state.
 */
import { useEffect, useState } from 'react'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { getLocale } from '#app/i18n/i18n.ts'
import type { Locale } from '#app/i18n/locale.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import type { ScreenMarket } from '#packages/core/screen/ScreenSpec.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

interface Entry {
  /**
   * When the request began, not when it was answered. Both lifetimes count from here.
   */
  readAtMs: number
  answer: Promise<ScreenCatalog>
  catalog?: ScreenCatalog
}

/** One that is still on its way is given up sooner. */
const LIFETIME_MS = { loaded: HOUR_MS, pending: MINUTE_MS }

const entries = new Map<string, Entry>()
onStartFresh(() => entries.clear())

const keyOf = (market: ScreenMarket | undefined, locale: Locale) => `${market ?? ''} ${locale}`

/** What the market can be searched by. Callers share one request, and a failed one is asked again. */
export function loadScreenCatalog(market?: ScreenMarket, locale = getLocale()): Promise<ScreenCatalog> {
  const key = keyOf(market, locale)
  const known = findEntry(key)
  if (known) return known.answer
  const entry: Entry = { readAtMs: Date.now(), answer: chartAgentApi.screenCatalog(undefined, market) }
  entries.set(key, entry)
  entry.answer.then(
    (catalog) => {
      entry.catalog = catalog
      // A call without a market is stored under a key with an empty market. Storing its answer
      // under the market that the catalog names spares a second request when that market is asked
      // for explicitly.
      const ownKey = keyOf(catalog.market, locale)
      if (!entries.has(ownKey)) entries.set(ownKey, entry)
    },
    () => {
      // A pending entry may have expired after a minute and been replaced, so a late failure
      // removes only its own.
      if (entries.get(key) === entry) entries.delete(key)
    },
  )
  return entry.answer
}

export type ScreenCatalogState =
  | { state: 'loading'; catalog?: undefined }
  | { state: 'ready'; catalog: ScreenCatalog }
  | { state: 'error'; error: unknown; catalog?: undefined }

export function useScreenCatalog(market?: ScreenMarket): ScreenCatalogState & { retry: () => void } {
  const { locale } = useI18n()
  const [attempt, setAttempt] = useState(0)
  // Names the market, language and attempt that an outcome belongs to. An outcome of another run
  // is ignored below, so a change of market never shows the former market's catalog.
  const run = `${keyOf(market, locale)} ${attempt}`
  const [last, setLast] = useState<{ run: string; state: ScreenCatalogState }>()
  useEffect(() => {
    return readThroughOutage(
      () => loadScreenCatalog(market, locale),
      (catalog) => setLast({ run, state: { state: 'ready', catalog } }),
      (error) => setLast({ run, state: { state: 'error', error } }),
    )
  }, [market, locale, run])
  const cached = findEntry(keyOf(market, locale))?.catalog
  const initial: ScreenCatalogState = cached ? { state: 'ready', catalog: cached } : { state: 'loading' }
  // A higher attempt changes `run`, which starts the effect anew. The failed entry has left the
  // cache by then, so the service is really asked again.
  return { ...(last?.run === run ? last.state : initial), retry: () => setAttempt(attempt + 1) }
}

function findEntry(key: string): Entry | undefined {
  const entry = entries.get(key)
  const lifetime = entry?.catalog ? LIFETIME_MS.loaded : LIFETIME_MS.pending
  return entry && Date.now() - entry.readAtMs < lifetime ? entry : undefined
}
