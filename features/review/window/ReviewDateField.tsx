/*
 * Lets the user choose the day under review. The newest day on offer is the last trade date that
 * has begun or the last date with notes, whichever is later. A committed date passes through
 * `show`, which settles the notes of the old day before it moves on.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import type { ReviewFields } from '#state/review/ReviewState.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { review, useReviewDay } from './reviewDay.ts'
import { useByTheClock } from '#app/kit/useByTheClock.ts'
import { WholeDateInput } from './WholeDateInput.tsx'

export function ReviewDateField() {
  const { t } = useI18n()
  const { reviewDate, reviewMarket } = useReviewDay()
  // Earlier versions have also stored notes under the date of a weekend.
  const latestNotes = useReviewWorkspaceStore(latestDateWithNotes)
  const present = useByTheClock(() => latestBegunTradeDate(Date.now(), reviewMarket))

  // Pending edits belong to the day still shown, so they are flushed before the date changes.
  // Hydrating comes last, when the new date is set, and isn't awaited.
  function show(date: string): void {
    flushPendingNoteEdits()
    review().setReviewDate(date)
    void review().hydrateFromCloud()
  }
  return (
    <WholeDateInput
      className="review-header__date"
      aria-label={t('reviewFlow.panel.reviewDate')}
      max={latestNotes > present ? latestNotes : present}
      value={reviewDate}
      onCommit={show}
    />
  )
}

/**
 * Dates are sorted as text, which matches their order in time as long as they are written year
 * first and padded with zeros.
 */
function latestDateWithNotes({ notesByDate }: ReviewFields): string {
  const hasText = (date: string) => Object.values(notesByDate[date]!).some((text) => text !== '')
  return Object.keys(notesByDate).filter(hasText).toSorted().at(-1) ?? ''
}
