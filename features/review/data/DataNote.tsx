import { useI18n } from '#app/i18n/useI18n.ts'
import { failedSourceTexts, reviewDataMessage } from './failures.ts'
import type { ReviewDataState } from './useReviewData.ts'

/** Says that figures are missing or old, and nothing while they are whole. */
export function DataNote({ dataState }: { dataState: ReviewDataState }) {
  const { t } = useI18n()
  const message = reviewDataMessage(dataState, t)
  return (
    message && (
      <p className="review-page__note" role={dataState.status === 'error' ? 'alert' : 'status'}>
        {message} {failedSourceTexts(dataState, t).join(' · ')}
      </p>
    )
  )
}
