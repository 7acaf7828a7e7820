import { useI18n } from '#app/i18n/useI18n.ts'
import { reviewMarketToday } from '#packages/core/review/reviewMarkets.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { review, useReviewDay } from './reviewDay.ts'
import { useByTheClock } from './useByTheClock.ts'
import { WholeDateInput } from './WholeDateInput.tsx'

export function ReviewDateField() {
  const { t } = useI18n()
  const { reviewDate, reviewMarket } = useReviewDay()
  const today = useByTheClock(() => reviewMarketToday(Date.now(), reviewMarket))

  function show(date: string): void {
    flushPendingNoteEdits()
    review().setReviewDate(date)
    void review().hydrateFromCloud()
  }
  return (
    <WholeDateInput
      className="review-header__date"
      aria-label={t('reviewFlow.panel.reviewDate')}
      max={today}
      value={reviewDate}
      onCommit={show}
    />
  )
}
