import { useEffect, useState } from 'react'
import { adjacentTradeDate } from '#packages/core/markets/settledDays.ts'
import { reviewMarketToday } from '#packages/core/review/reviewMarkets.ts'
import { reviewDateKey } from '#state/review/outbox/ReviewOutboxEntry.ts'
import { activeWatchItems, type ReviewFields, type ReviewWorkspaceState } from '#state/review/ReviewState.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

type CarryStep = { kind: 'refresh' | 'carry'; date: string }

/** Begins a new day with the stocks that the last review still watched, unless the user has chosen otherwise. */
export function useWatchCarryOver(visible: boolean): void {
  const [session] = useState(() => ({ openedAt: Date.now(), asked: new Set<string>() }))
  useEffect(() => {
    if (!visible) return undefined
    const follow = (state: ReviewWorkspaceState) => {
      const step = nextCarryStep(state, session)
      if (!step) return
      if (step.kind === 'carry') {
        state.carryWatchItemsFromDate(step.date)
        return
      }
      session.asked.add(requestKey(state, step.date))
      void state.hydrateWorkflowDate(step.date)
    }
    follow(useReviewWorkspaceStore.getState())
    // Whatever changes, the window itself need not render for it.
    return useReviewWorkspaceStore.subscribe(follow)
  }, [visible, session])
}

/**
 * What is to be done now: to ask the service for an earlier day that this device knows no or only an old version of, or
 * to take over its stocks. `asked` holds the requests that were made since the window opened.
 */
export function nextCarryStep(
  state: ReviewFields,
  { openedAt, asked }: { openedAt: number; asked: ReadonlySet<string> },
): CarryStep | null {
  const { reviewDate, reviewMarket, hydratedDates, workflowByDate, preferences } = state
  const loadedAt = (date: string) => hydratedDates[reviewDateKey(date, reviewMarket)]
  const isDue =
    preferences.carryWatchItems &&
    reviewDate === reviewMarketToday(Date.now(), reviewMarket) &&
    !state.cloudLoading &&
    loadedAt(reviewDate) !== undefined &&
    !workflowByDate[reviewDate]?.watchCarryFromDate
  if (!isDue) return null
  const source = Object.keys(workflowByDate)
    .filter((date) => date < reviewDate && activeWatchItems(workflowByDate[date]!.watchItems).length > 0)
    .sort()
    .at(-1)
  const date = source ?? adjacentTradeDate(reviewMarket, reviewDate, -1)
  const isFresh = (loadedAt(date) ?? 0) >= openedAt || asked.has(requestKey(state, date))
  if (!isFresh) return { kind: 'refresh', date }
  // The request for it stamps the date when it has ended.
  const isAnswered = loadedAt(date) !== undefined
  return source && isAnswered ? { kind: 'carry', date } : null
}

function requestKey({ reviewMarket, reviewDate }: ReviewFields, date: string): string {
  return [reviewMarket, reviewDate, date].join(' ')
}
