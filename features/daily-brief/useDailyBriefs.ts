import { useEffect, useState } from 'react'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { DailyBrief, DailyBriefPage } from '#packages/core/wire/dailyBriefs.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { fetchDailyBriefs } from './briefApi.ts'
import { hasMoreBriefs, mergeBriefPages } from './briefList.ts'

interface Held {
  briefs: DailyBrief[]
  lastPage?: DailyBriefPage
  /** Of the request that has failed. */
  failure?: { request: object; message: string }
}

/** The newest briefs, and older ones as they are asked for. */
export function useDailyBriefs() {
  const [request, setRequest] = useState({ page: 1 })
  const [{ briefs, lastPage, failure }, setHeld] = useState<Held>({ briefs: [] })
  useEffect(() => {
    return readThroughOutage(
      (signal) => fetchDailyBriefs({ page: request.page, signal }),
      (page) => setHeld((held) => ({ briefs: mergeBriefPages(held.briefs, page.items), lastPage: page })),
      (error) => setHeld((held) => ({ ...held, failure: { request, message: messageOf(error) } })),
    )
  }, [request])

  const error = failure?.request === request ? failure.message : undefined
  const isLoading = error === undefined && lastPage?.page !== request.page
  const retry = () => setRequest({ ...request })
  return {
    briefs,
    error,
    isLoading,
    retry,
    loadMore: () => {
      if (error !== undefined) retry()
      else if (!isLoading && hasMoreBriefs(lastPage)) setRequest({ page: request.page + 1 })
    },
  }
}
