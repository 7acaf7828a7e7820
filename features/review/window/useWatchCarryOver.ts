import { useEffect, useState } from 'react'
import { adjacentTradeDate, latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { activeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { reviewDateKey } from '#state/review/outbox/ReviewOutboxEntry.ts'
import { type ReviewFields, type ReviewWorkspaceState } from '#state/review/ReviewState.ts'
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
    reviewDate === latestBegunTradeDate(Date.now(), reviewMarket) &&
    !state.cloudLoading &&
    loadedAt(reviewDate) !== undefined &&
    !workflowByDate[reviewDate]?.watchCarryFromDate
  if (!isDue) return null
  const watchesOn = (date: string) => activeWatchItems(workflowByDate[date]!.watchItems).length > 0
  // A day that took over a list, or cleared it, and watches nothing any more was emptied by the user.
  const last = Object.keys(workflowByDate)
    .filter((date) => date < reviewDate && (watchesOn(date) || workflowByDate[date]!.watchCarryFromDate))
    .sort()
    .at(-1)
  const hasList = last !== undefined && watchesOn(last)
  const date = last ?? adjacentTradeDate(reviewMarket, reviewDate, -1)
  const isFresh = (loadedAt(date) ?? 0) >= openedAt || asked.has(requestKey(state, date))
  if (!isFresh) return { kind: 'refresh', date }
  // The request for it stamps the date when it has ended.
  const isAnswered = loadedAt(date) !== undefined
  return hasList && isAnswered ? { kind: 'carry', date } : null
}

function requestKey({ reviewMarket, reviewDate }: ReviewFields, date: string): string {
  return [reviewMarket, reviewDate, date].join(' ')
}
