/*
 * Shows a translated informational line where the edition's constant asks for it, and nothing
 * elsewhere.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { classNames } from '#app/kit/classNames.ts'
import { SHOW_INFORMATIONAL_FOOTER } from '#packages/core/markets/edition.ts'
import './InformationalFooter.css'

export function InformationalFooter({ className }: { className?: string }) {
  const { t } = useI18n()
  // Stands after the hook, since hooks may not follow an early return.
  if (!SHOW_INFORMATIONAL_FOOTER) return null
  return (
    <p className={classNames('ks-informational-footer', className)} data-compliance="informational">
      {t('common.informationalOnly')}
    </p>
  )
}
