import type { Translate } from '#app/i18n/i18n.ts'
import { notesOf, workflowOf } from '#features/review/window/reviewDay.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { buildPlanText, mergePlanTextBlock } from './planText.ts'
import type { ReviewPlan } from './ReviewPlan.ts'

interface Completion {
  /** Is called once everything that is being typed has been saved. */
  buildPlan: () => ReviewPlan
  /** The day of the figures that the plan rests on. */
  marketTradeDate: string | null
  /** Boards are known by their Chinese names. */
  boardNameOf: (name: string) => string
  t: Translate
}

/** Seals the day's plan, and writes it into the day's notes. Each completion is a version of its own. */
export function completeDay({ buildPlan, marketTradeDate, boardNameOf, t }: Completion): void {
  flushPendingNoteEdits()
  const plan = buildPlan()
  const before = useReviewWorkspaceStore.getState()
  const { reviewDate } = before
  const words = { memo: workflowOf(before).battleMemo ?? '', conclusion: notesOf(before).conclusion }
  const mainline = plan.mainline.map((sector) => ({ ...sector, name: boardNameOf(sector.name) }))
  const planText = buildPlanText(reviewDate, { ...plan, mainline }, words, t)
  const lastPlanText = trimmedText(fieldsOf(before.snapshotsByDate[reviewDate]?.payload)['planText'])
  before.updateNote('plan', mergePlanTextBlock(notesOf(before).plan, planText, lastPlanText))

  const review = useReviewWorkspaceStore.getState()
  const completedAt = Date.now()
  review.completeReview({
    schemaVersion: 1,
    reviewDate,
    completedAt,
    planText,
    plan,
    notes: notesOf(review),
    workflow: { ...workflowOf(review), completedAt },
    holdingReviews: review.holdingReviewsByDate[reviewDate] ?? [],
    evidence: { marketTradeDate, generatedFromLiveData: true },
  })
}
