/*
 * Fills the pane when there are no holdings to show. With `canRecord` it offers an upload button
 * and names the paste shortcut; without it there is only a title and a hint, so `busy` and
 * `onUpload` have no effect.
 */
import { BriefcaseBusiness } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { formatShortcutForDisplay } from '#state/shortcuts/shortcutHelp.ts'

interface HoldingsEmptyDropProps {
  /** Without the text recognition, holdings are added by hand. */
  canRecord: boolean
  /**
   * Disables the upload button only, while the text with the shortcut stays.
   */
  busy: boolean
  onUpload: () => void
}

/** Invites to begin with a screenshot. */
export function HoldingsEmptyDrop({ canRecord, busy, onUpload }: HoldingsEmptyDropProps) {
  const { t } = useI18n()
  const icon = <Icon icon={BriefcaseBusiness} size="lg" />
  if (!canRecord)
    return <EmptyState icon={icon} title={t('holdingDay.pane.empty')} description={t('holdingDay.pane.emptyHint')} />
  return (
    <EmptyState
      icon={icon}
      title={t('holdingDay.view.emptyTitle')}
      description={t('holdingDay.view.emptyDesc', { key: formatShortcutForDisplay('Ctrl+V') })}
      action={{ label: t('holdingDay.view.upload'), onClick: onUpload, disabled: busy }}
    />
  )
}
