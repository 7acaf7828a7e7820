/*
 * Shows a failure as an alert, with a message, an optional detail and up to two buttons: a retry
 * and one that the caller supplies. The error type picks the glyph, a class and the state marker,
 * but not the text, which falls back to one translated message whatever the type.
 */
import { CircleAlert, CloudOff, Lock, WifiOff } from 'lucide-react'
import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { isStateAction, type StateAction } from './StateAction.ts'
import './states.css'

type ErrorType = 'unknown' | 'network' | 'permission' | 'server' | 'unavailable'

interface ErrorStateProps {
  message?: ReactNode
  detail?: ReactNode
  /**
   * Its presence alone shows the retry button. It is called without the click event, so a function
   * with optional parameters of its own does not receive one by accident.
   */
  onRetry?: () => void
  errorType?: ErrorType
  actionButton?: StateAction | false | null
  className?: string
}

/**
 * `unknown` and `server` have no entry and get CircleAlert through the fallback in ErrorState.
 */
const GLYPHS: Partial<Record<ErrorType, Glyph>> = {
  network: WifiOff,
  permission: Lock,
  unavailable: CloudOff,
}

export function ErrorState({
  message,
  detail,
  onRetry,
  errorType = 'unknown',
  actionButton,
  className,
}: ErrorStateProps) {
  const { t } = useI18n()
  const glyph = GLYPHS[errorType] ?? CircleAlert
  // Only `network` is marked offline; `unavailable` keeps the marker `error`, although it has a
  // glyph of its own.
  return (
    <div
      role="alert"
      className={classNames('error-state', `error-state--${errorType}`, className)}
      data-state-view={errorType === 'network' ? 'offline' : 'error'}
    >
      <div className="error-state__icon" aria-hidden>
        <Icon icon={glyph} size="lg" />
      </div>
      <p className="error-state__message">{message || t('miscUi.feedback.loadFailed')}</p>
      {detail && <p className="error-state__detail">{detail}</p>}
      {(onRetry || isStateAction(actionButton)) && (
        <div className="error-state__actions">
          {onRetry && (
            <Button size="sm" className="error-state__retry" onClick={() => onRetry()}>
              {t('miscUi.feedback.retry')}
            </Button>
          )}
          {isStateAction(actionButton) && (
            <Button
              variant="primary"
              size="sm"
              className="error-state__action-btn"
              disabled={actionButton.disabled}
              onClick={() => actionButton.onClick()}
            >
              {actionButton.label}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
