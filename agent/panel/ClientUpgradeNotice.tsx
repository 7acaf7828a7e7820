import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { useAppUpdateAction } from '#features/updates/useAppUpdateAction.ts'

interface ClientUpgradeNoticeProps {
  /** Whether the service still takes questions from this version of the page. */
  need: 'required' | 'recommended'
}

/** Says that the page is older than the agent's service would like. */
export function ClientUpgradeNotice({ need }: ClientUpgradeNoticeProps) {
  const { t } = useI18n()
  const update = useAppUpdateAction()
  const isRequired = need === 'required'
  return (
    <InlineNotice tone={isRequired ? 'warning' : 'neutral'} className="agent-panel__notice">
      {isRequired ? (
        <>
          <strong>{t('chartAgent.clientUpgrade.title')}</strong> {t('chartAgent.clientUpgrade.body')}
        </>
      ) : (
        t('chartAgent.clientUpgrade.recommended')
      )}
      {update && (
        <Button size="sm" variant={isRequired ? 'primary' : 'secondary'} onClick={update.run}>
          {t(update.label)}
        </Button>
      )}
    </InlineNotice>
  )
}
