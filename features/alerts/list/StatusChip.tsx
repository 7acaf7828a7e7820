import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { useAlertSyncStore } from '#features/alerts/rules/syncStatus.ts'
import type { AlertStatusChip } from './ruleStatus.ts'

/** While the service does not answer, nobody can say that a rule is running. */
export function StatusChip({ chip }: { chip: AlertStatusChip }) {
  const { t } = useI18n()
  const isUnsure = useAlertSyncStore((state) => state.isUnreachable) && chip.tone === 'success'
  const { label, tone }: AlertStatusChip = isUnsure ? { label: t('alertsPanel.unknown'), tone: 'warning' } : chip
  return (
    <Badge size="sm" className="alert-row__chip" tone={tone === 'muted' ? 'neutral' : tone}>
      {label}
    </Badge>
  )
}
