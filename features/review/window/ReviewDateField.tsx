import { useI18n } from '#app/i18n/useI18n.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { review, useReviewDay } from './reviewDay.ts'
import { useByTheClock } from './useByTheClock.ts'
import { WholeDateInput } from './WholeDateInput.tsx'

export function ReviewDateField() {
  const { t } = useI18n()
  const { reviewDate, reviewMarket } = useReviewDay()
  const present = useByTheClock(() => latestBegunTradeDate(Date.now(), reviewMarket))

  function show(date: string): void {
    flushPendingNoteEdits()
    review().setReviewDate(date)
    void review().hydrateFromCloud()
  }
  return (
    <WholeDateInput
      className="review-header__date"
      aria-label={t('reviewFlow.panel.reviewDate')}
      max={present}
      value={reviewDate}
      onCommit={show}
    />
  )
}
