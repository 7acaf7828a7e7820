import { RotateCw } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { PaneFailureProps } from './PaneErrorBoundary.tsx'

/** Takes the place of a part that has failed in a bar, where there is room only for the button that tries again. */
export function RetryButton({ message, onRetry }: PaneFailureProps) {
  const { t } = useI18n()
  return (
    <Tooltip content={message}>
      <IconButton
        size="sm"
        aria-label={t('common.retry')}
        icon={<Icon icon={RotateCw} size="sm" />}
        onClick={onRetry}
      />
    </Tooltip>
  )
}
