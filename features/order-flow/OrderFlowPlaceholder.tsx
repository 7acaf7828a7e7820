import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'

interface OrderFlowPlaceholderProps {
  message: string
  onRetry?: (() => void) | undefined
}

/** One line in place of what has not arrived. */
export function OrderFlowPlaceholder({ message, onRetry }: OrderFlowPlaceholderProps) {
  const { t } = useI18n()
  return (
    <p className="order-flow__note" role="status">
      {message}
      {onRetry && (
        <Button variant="ghost" size="xs" onClick={onRetry}>
          {t('miscUi.feedback.retry')}
        </Button>
      )}
    </p>
  )
}
