import { MessageSquareText } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'

interface LockedPanelProps {
  /** The user must sign in, or the service has switched the agent off. */
  kind: 'login' | 'notOpen'
  onAction: () => void
}

/** Stands in the conversation's place while no question can be asked at all. */
export function LockedPanel({ kind, onAction }: LockedPanelProps) {
  const { t } = useI18n()
  return (
    <EmptyState
      icon={<Icon icon={MessageSquareText} size="lg" />}
      title={t(`chartAgent.locked.${kind}Title`)}
      description={t(`chartAgent.locked.${kind}Body`)}
      action={kind === 'login' && { label: t('chartAgent.locked.login'), onClick: onAction }}
    />
  )
}
