/*
 * Keeps the list of daily briefs for a component, fed by two effects that merge into the same held
 * state. One reads the page asked for and appends it, the other reads the newest page again when
 * an edition is due and puts it in front. Loading and error are not stored as flags but derived by
 * comparing what is held with the current request.
 */
import { useEffect, useState } from 'react'
import { useLateEdition, useNewestEdition } from '#features/market/useNewestEdition.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { BriefSession, DailyBrief, DailyBriefPage } from '#packages/core/wire/dailyBriefs.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { fetchDailyBriefs } from './briefApi.ts'
import { hasMoreBriefs, mergeBriefPages } from './briefList.ts'

/** In minutes after midnight in Beijing. */
const PUBLISHED_AT_MINUTE = { noon: 11 * 60 + 30, close: 15 * 60 } satisfies Record<BriefSession, number>
/**
 * Gives 690 and 900, the minutes of the day at which an edition is due.
 */
const EDITIONS = Object.values(PUBLISHED_AT_MINUTE)

interface Held {
  briefs: DailyBrief[]
  lastPage?: DailyBriefPage
  /** Of the request that has failed. */
  failure?: { request: object; message: string }
}

/** The newest briefs, also those that come out meanwhile, and older ones as they are asked for. */
export function useDailyBriefs() {
  const newestMs = useNewestEdition(EDITIONS)
  const [request, setRequest] = useState({ page: 1 })
  const [{ briefs, lastPage, failure }, setHeld] = useState<Held>({ briefs: [] })
  useEffect(() => {
    return readThroughOutage(
      (signal) => fetchDailyBriefs({ page: request.page, signal }),
      (page) => setHeld((held) => ({ briefs: mergeBriefPages(held.briefs, page.items), lastPage: page })),
      (error) => setHeld((held) => ({ ...held, failure: { request, message: messageOf(error) } })),
    )
  }, [request])

  const [attempts, setAttempts] = useState(0)
  // A new edition time or one more attempt changes this text, and so runs the effect below.
  const edition = `${newestMs} ${attempts}`
  // Without a setter this stays the edition of the first render. Page 1 is already read by the
  // effect above, so the newest page is not fetched twice on opening.
  const [openedWith] = useState(edition)
  // Here the fetched page is the first argument, so its new briefs lead. The last page stays
  // untouched, since loading older briefs goes on from there.
  useEffect(() => {
    if (edition === openedWith) return undefined
    return readThroughOutage(
      (signal) => fetchDailyBriefs({ signal }),
      (page) => setHeld((held) => ({ ...held, briefs: mergeBriefPages(page.items, held.briefs) })),
    )
  }, [edition, openedWith])
  useLateEdition(newestMs, briefs[0] && publishedAtMs(briefs[0]), () => setAttempts((count) => count + 1))

  // Compared by identity, so the error vanishes as soon as a retry puts a new request in place.
  const error = failure?.request === request ? failure.message : undefined
  const isLoading = error === undefined && lastPage?.page !== request.page
  // A copy with the same page number is enough to run the effect again, as React compares the
  // dependency by reference.
  const retry = () => setRequest({ ...request })
  return {
    briefs,
    error,
    isLoading,
    retry,
    // May be called repeatedly while scrolling: it does nothing during loading or after the last
    // page, and after a failure it asks for the same page again instead of skipping it.
    loadMore: () => {
      if (error !== undefined) retry()
      else if (!isLoading && hasMoreBriefs(lastPage)) setRequest({ page: request.page + 1 })
    },
  }
}

function publishedAtMs({ briefDate, session }: DailyBrief): number {
  return instantOnDay(dayOfDateKey(briefDate), PUBLISHED_AT_MINUTE[session], BEIJING_TIME_ZONE)
}
