import { EyeOff } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'

/** Stands in place of the holdings when all of them are hidden. */
export function AllHidden({ onShow }: { onShow: () => void }) {
  const { t } = useI18n()
  return (
    <EmptyState
      icon={<Icon icon={EyeOff} size="lg" />}
      title={t('holdingDay.pane.allHidden')}
      action={{ label: t('holdingDay.pane.showHidden'), onClick: onShow }}
    />
  )
}
