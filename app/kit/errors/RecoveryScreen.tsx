/*
 * Shows a failure that an error boundary has caught. `RecoveryScreen` keeps the state for the copy
 * feedback and the open stack, and hands it with its callbacks to `ErrorFallbackScreen`, which
 * only renders. Retrying is left to the caller: the boundary clears its error there, so that its
 * children render anew.
 */
import { CircleAlert } from 'lucide-react'
import { useEffect, useState, type ErrorInfo } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import './RecoveryScreen.css'

const COPIED_FOR_MS = 2000

interface RecoveryScreenProps {
  error: Error
  errorInfo?: ErrorInfo | null
  onRetry: () => void
}

interface ErrorFallbackScreenProps extends RecoveryScreenProps {
  copied: boolean
  showStack: boolean
  onCopy: () => void
  onToggleStack: () => void
}

/**
 * Shares its name with the logger of the boundary, so a failed copy is logged under the same name
 * as the error itself.
 */
const log = createLogger('ErrorBoundary')

/** Says that something failed, and offers to try again, to copy the details and to see them. */
export function RecoveryScreen(props: RecoveryScreenProps) {
  const { t } = useI18n()
  const [showStack, setShowStack] = useState(false)
  // The state counts copies, so that each one restarts the timer.
  const [recentCopies, setRecentCopies] = useState(0)
  // With copies at 0 ms and 1500 ms the count goes from 1 to 2, the cleanup drops the first timer,
  // and the button says "copied" until 3500 ms instead of 2000 ms. The reset to 0 runs the effect
  // once more, which then starts no timer.
  useEffect(() => {
    if (recentCopies === 0) return undefined
    const timer = setTimeout(() => setRecentCopies(0), COPIED_FOR_MS)
    return () => clearTimeout(timer)
  }, [recentCopies])

  async function copy(): Promise<void> {
    const details = describeFailure(props, t)
    try {
      // Where the page has no clipboard access, `navigator.clipboard` can be undefined. Reading it
      // inside the `try` sends that case down the same path as a refused write.
      await navigator.clipboard.writeText(details)
      setRecentCopies((count) => count + 1)
    } catch (failure) {
      log.warn('复制错误信息到剪贴板失败，已回退到日志输出:', messageOf(failure))
      log.info(details)
      // A release build has no log to read, so the details are shown for copying by hand.
      setShowStack(true)
    }
  }

  return (
    <ErrorFallbackScreen
      {...props}
      copied={recentCopies > 0}
      showStack={showStack}
      onCopy={() => void copy()}
      onToggleStack={() => setShowStack(!showStack)}
    />
  )
}

function ErrorFallbackScreen(props: ErrorFallbackScreenProps) {
  const { error, errorInfo, copied, showStack, onRetry, onCopy, onToggleStack } = props
  const { t } = useI18n()
  // Missing on the first render after a failure, because the boundary sets the error first and
  // adds `errorInfo` only in `componentDidCatch`.
  const stack = errorInfo?.componentStack
  return (
    <div className="ks-recovery">
      <span className="ks-recovery__icon" role="img" aria-label={t('shellUi.errorBoundary.iconTitle')}>
        <Icon icon={CircleAlert} size="lg" />
      </span>
      <div role="alert">
        <h2 className="ks-recovery__title">{t('shellUi.errorBoundary.title')}</h2>
        <p className="ks-recovery__description">{t('shellUi.errorBoundary.description')}</p>
      </div>
      <div className="ks-recovery__actions">
        <Button variant="primary" onClick={onRetry}>
          {t('shellUi.common.retry')}
        </Button>
        <Button onClick={onCopy}>
          {t(copied ? 'shellUi.errorBoundary.copied' : 'shellUi.errorBoundary.copyError')}
        </Button>
      </div>
      <Button variant="ghost" size="sm" aria-expanded={showStack} onClick={onToggleStack}>
        {t(showStack ? 'shellUi.errorBoundary.hideStack' : 'shellUi.errorBoundary.showStack')}
      </Button>
      {showStack && (
        <pre className="ks-recovery__stack" tabIndex={0}>
          {error.stack || error.message || t('shellUi.errorBoundary.unknownError')}
          {stack && `\n\n${t('shellUi.errorBoundary.stackWithComponentStack', { stack })}`}
        </pre>
      )}
    </div>
  )
}

/**
 * Builds the plain text for the clipboard and the log. An empty message or stack falls back just
 * as a missing one does. Both stack headings stay even when there is nothing beneath them but the
 * "none" text, whereas the panel on the screen leaves a missing component stack out.
 */
function describeFailure({ error, errorInfo }: RecoveryScreenProps, t: Translate): string {
  const none = t('shellUi.errorBoundary.copyNone')
  return [
    t('shellUi.errorBoundary.copyMessage', { message: error.message || t('shellUi.errorBoundary.unknownError') }),
    t('shellUi.errorBoundary.copyName', { name: error.name || 'Error' }),
    '',
    t('shellUi.errorBoundary.copyCallStack'),
    error.stack || none,
    '',
    t('shellUi.errorBoundary.copyComponentStack'),
    errorInfo?.componentStack || none,
  ].join('\n')
}
