import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { useStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

const DISMISSED_KEY = 'agent-intro-dismissed'
const isTrue = (stored: unknown) => stored === true

interface AgentIntroProps {
  /** What the agent does to the charts shows at once, and can be undone. */
  directDisplay?: boolean
}

/** Tells a newcomer what to expect of the agent. Once that is dismissed, one line is left. */
export function AgentIntro({ directDisplay = false }: AgentIntroProps) {
  const { t } = useI18n()
  const isDismissed = useStoredJson(DISMISSED_KEY, isTrue)
  if (isDismissed) return <p>{t('chartAgent.empty.intro')}</p>
  return (
    <section className="agent-intro" aria-label={t('chartAgent.intro.aria')}>
      <ol>
        <li>{t('chartAgent.empty.intro')}</li>
        <li>{t(directDisplay ? 'chartAgent.intro.confirmDirect' : 'chartAgent.intro.confirm')}</li>
      </ol>
      <Button size="sm" variant="ghost" onClick={() => writeStoredJson(DISMISSED_KEY, true)}>
        {t('chartAgent.intro.dismiss')}
      </Button>
    </section>
  )
}
