/*
 * Shows the holdings for the day and market under review, with a note field handed to the view as
 * its footer. The view is loaded late, and skeleton rows stand in for it until then. The note goes
 * from the store through a draft and back by `updateNote`.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { notesOf, useReviewDay } from '#features/review/window/reviewDay.ts'
import { useDraft } from '#features/review/window/useDraft.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

const HoldingsView = lazyWithRetry(() => import('#features/holdings/view/HoldingsView.tsx'), 'HoldingsView', {
  displayKey: 'holdingDay.view.title',
})

/** The real holdings at today's figures, and what the user notes about them. */
export function HoldingsStep() {
  const { reviewDate: date, reviewMarket: market } = useReviewDay()
  return (
    <div className="review-page">
      <LateBoundary screen={HoldingsView} fallback={<SkeletonRows count={6} />}>
        <HoldingsView day={{ date, market }} ask footer={<DailyHoldingsNote />} />
      </LateBoundary>
    </div>
  )
}

function DailyHoldingsNote() {
  const { t } = useI18n()
  const note = useReviewWorkspaceStore((review) => notesOf(review).holdings)
  // With `savesInPauses` on, `useDraft` ignores Enter and Escape, so Enter stays a line break in
  // this multi-line field. The text is saved after 800 ms without typing, or on blur.
  const draft = useDraft(note, (text) => useReviewWorkspaceStore.getState().updateNote('holdings', text), {
    savesInPauses: true,
  })
  return (
    <Textarea
      fullWidth
      autoResize
      size="sm"
      label={t('reviewFlow.holdingsStep.dailyNote.label')}
      placeholder={t('reviewFlow.holdingsStep.dailyNote.placeholder')}
      {...draft}
    />
  )
}
