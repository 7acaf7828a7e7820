import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { reviewMarketToday } from '#packages/core/review/reviewMarkets.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { review, useReviewDay } from './reviewDay.ts'
import { useByTheClock } from './useByTheClock.ts'

/** While a year is being typed, the field reports dates such as 0202-12-15. */
const EARLIEST_DATE = '1990-12-19'

export function ReviewDateField() {
  const { t } = useI18n()
  const { reviewDate, reviewMarket } = useReviewDay()
  const today = useByTheClock(() => reviewMarketToday(Date.now(), reviewMarket))
  const [typed, setTyped] = useState<string | null>(null)

  function take(date: string): void {
    const isWhole = !Number.isNaN(dayOfDateKey(date)) && date >= EARLIEST_DATE && date <= today
    setTyped(isWhole ? null : date)
    if (!isWhole || date === reviewDate) return
    flushPendingNoteEdits()
    review().setReviewDate(date)
    void review().hydrateFromCloud()
  }

  return (
    <Input
      type="date"
      size="sm"
      className="review-header__date"
      aria-label={t('reviewFlow.panel.reviewDate')}
      min={EARLIEST_DATE}
      max={today}
      value={typed ?? reviewDate}
      onChange={({ target }) => take(target.value)}
      onBlur={() => setTyped(null)}
    />
  )
}
