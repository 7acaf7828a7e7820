import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import { memo, useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import { ToastCountdown } from './ToastCountdown.tsx'
import { toastStore, type ToastCloseReason, type ToastRecord } from './toastStore.ts'
import { useToastSwipe } from './useToastSwipe.ts'

const EXIT_MS = 200
const GLYPHS = { success: CircleCheck, error: CircleAlert, warning: TriangleAlert, info: Info }

interface ToastProps {
  toast: ToastRecord
  remove: (id: string) => void
}

export const Toast = memo(function Toast({ toast, remove }: ToastProps) {
  const { id, type, title, description, duration, createdAt, action, isClosing = false } = toast
  const { t } = useI18n()
  const [isHovered, setHovered] = useState(false)
  const [hasKeyboard, setHasKeyboard] = useState(false)
  const startSwipe = useToastSwipe(() => close(toast, 'swipe'))

  useEffect(() => {
    if (!isClosing) return undefined
    const timer = setTimeout(() => remove(id), EXIT_MS)
    return () => clearTimeout(timer)
  }, [isClosing, id, remove])

  return (
    <div
      role={type === 'error' ? 'alert' : 'status'}
      aria-live={type === 'error' ? 'assertive' : 'polite'}
      className={classNames('ks-toast', `ks-toast--${type}`, isClosing && 'ks-toast--exit')}
      onPointerEnter={(event) => setHovered(event.pointerType === 'mouse')}
      onPointerLeave={() => setHovered(false)}
      onPointerDown={startSwipe}
      onFocus={(event) => setHasKeyboard(event.target.matches(':focus-visible'))}
      onBlur={() => setHasKeyboard(false)}
    >
      <span className="ks-toast__icon" aria-hidden>
        {type === 'loading' ? (
          <Spinner size="sm" decorative className="ks-toast__spinner" />
        ) : (
          <Icon icon={GLYPHS[type]} />
        )}
      </span>
      <div className="ks-toast__content">
        <div className="ks-toast__title">{title}</div>
        {description && <div className="ks-toast__desc">{description}</div>}
      </div>
      {action && (
        <Button
          size="xs"
          variant="ghost"
          className="ks-toast__action"
          onClick={() => close(toast, 'manual', action.onClick)}
        >
          {action.label}
        </Button>
      )}
      <IconButton
        size="xs"
        className="ks-toast__close"
        aria-label={t('common.close')}
        icon={<CloseIcon size="sm" />}
        onClick={() => close(toast, 'manual')}
      />
      {duration > 0 && duration < Infinity && (
        <ToastCountdown
          key={`${createdAt} ${duration}`}
          durationMs={duration}
          isPaused={isHovered || hasKeyboard || isClosing}
          onEnd={() => close(toast, 'auto')}
        />
      )}
    </div>
  )
})

/** Marked before the action runs: if that fails at once, its toast must not count as a repeat of this one. */
function close(toast: ToastRecord, reason: ToastCloseReason, action?: () => void): void {
  if (!toastStore.getState().change(toast.id, { isClosing: true })) return
  action?.()
  toast.onClose?.(reason)
}
