// The day under review, for the screens of the window.
import { adjacentTradeDate, isMarketTradingDay, latestSettledTradeDate } from '#packages/core/markets/settledDays.ts'
import { EMPTY_REVIEW_NOTES, type ReviewNotes } from '#packages/core/review/records/ReviewDay.ts'
import { EMPTY_REVIEW_WORKFLOW, type ReviewWorkflow } from '#packages/core/review/records/ReviewWorkflow.ts'
import { resolveReviewCutoff } from '#packages/core/review/resolveReviewCutoff.ts'
import type { ReviewActions, ReviewFields } from '#state/review/ReviewState.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { useByTheClock } from '#app/kit/useByTheClock.ts'

/** What can be done with the day, as `review().open()`. */
export function review(): ReviewActions & ReviewFields {
  return useReviewWorkspaceStore.getState()
}

export function workflowOf({ workflowByDate, reviewDate }: ReviewFields): ReviewWorkflow {
  return workflowByDate[reviewDate] ?? EMPTY_REVIEW_WORKFLOW
}

export function notesOf({ notesByDate, reviewDate }: ReviewFields): ReviewNotes {
  return notesByDate[reviewDate] ?? EMPTY_REVIEW_NOTES
}

/** Whether the day's plan has been sealed and not opened again. */
export function isReviewCompleted(fields: ReviewFields): boolean {
  const session = fields.sessionsByDate[fields.reviewDate]
  return session ? session.status === 'completed' : workflowOf(fields).completedAt !== null
}

export function useReviewWorkflow(): ReviewWorkflow {
  return useReviewWorkspaceStore(workflowOf)
}

/** Whether a later session has begun since the day. It turns true by itself while the window is open. */
export function useIsPastReview(): boolean {
  const { reviewDate, reviewMarket } = useReviewDay()
  return useByTheClock(() => resolveReviewCutoff(reviewDate, Date.now(), reviewMarket).mode) !== 'realtime'
}

/** The date whose final figures the review shows: its own, or the latest that is final. */
export function useFiguresDate(): string {
  const { reviewDate, reviewMarket } = useReviewDay()
  const settled = useByTheClock(() => latestSettledTradeDate(Date.now(), reviewMarket))
  if (reviewDate >= settled) return settled
  return isMarketTradingDay(reviewMarket, reviewDate) ? reviewDate : adjacentTradeDate(reviewMarket, reviewDate, -1)
}

export function useReviewDay() {
  const reviewDate = useReviewWorkspaceStore((state) => state.reviewDate)
  const reviewMarket = useReviewWorkspaceStore((state) => state.reviewMarket)
  return { reviewDate, reviewMarket }
}
