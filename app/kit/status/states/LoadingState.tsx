/*
 * Shows a spinner with a text and announces both as one busy status, whose accessible name is that
 * same text.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { classNames } from '#app/kit/classNames.ts'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import './states.css'

export function LoadingState({ text, className }: { text?: string; className?: string }) {
  const { t } = useI18n()
  // Only a missing text gets the translated default; `??` lets an empty string through.
  const shown = text ?? t('miscUi.feedback.loadingDots')
  return (
    <div
      role="status"
      aria-busy
      aria-label={shown}
      className={classNames('loading-state', className)}
      data-state-view="loading"
    >
      <Spinner brand decorative className="loading-state__spinner" />
      <span className="loading-state__text">{shown}</span>
    </div>
  )
}
