/*
 * Turns the state of a screen's figures into one line of text. A missing sign-in comes first and
 * replaces the message with the login view. Otherwise the message and the failed sources share a
 * paragraph, and ready or warming figures render nothing.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { failedSourceTexts, needsLogin, reviewDataMessage } from './failures.ts'
import type { ReviewDataState } from './useReviewData.ts'

/** Says that figures are missing or old, and nothing while they are whole. */
export function DataNote({ dataState }: { dataState: ReviewDataState }) {
  const { t } = useI18n()
  if (needsLogin(dataState.failures)) return <LoginToViewState />
  const message = reviewDataMessage(dataState, t)
  return (
    message && (
      <p className="review-page__note" role={dataState.status === 'error' ? 'alert' : 'status'}>
        {message} {failedSourceTexts(dataState, t).join(' · ')}
      </p>
    )
  )
}
