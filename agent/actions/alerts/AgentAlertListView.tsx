import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { alertSentence } from '#features/alerts/list/ruleTexts.ts'
import { cloudStatusChip } from '#features/alerts/list/ruleStatus.ts'
import { cloudRuleToAlert } from '#packages/core/alerts/cloudRuleToAlert.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { changeOf } from './agentAlertList.ts'
import { useAgentAlertList } from './useAgentAlertList.ts'
import './AgentAlertListView.css'

const ALERT_TOOLS = ['create_price_alert', 'manage_alert']

/** Under an answer about the alerts of one instrument: a button that lists these, to be paused or resumed. */
export function TurnAlerts({ turn }: { turn: Turn }) {
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(false)
  const isAboutAlerts = turn.toolSteps?.some(
    ({ name, state }) => ALERT_TOOLS.includes(name) && state !== 'pending_action',
  )
  const symbol = isAboutAlerts && onlySymbolOf(turn)
  if (!symbol) return null
  return isOpen ? (
    <AgentAlertListView key={symbol} symbol={symbol} />
  ) : (
    <Button size="sm" variant="ghost" className="agent-alerts__open" onClick={() => setOpen(true)}>
      {t('chartAgent.turn.manageAlerts')}
    </Button>
  )
}

/** The instrument of the alerts that the answer has set or changed. Undefined when there are several. */
function onlySymbolOf(turn: Turn): string | undefined {
  const symbols = turnActions(turn).flatMap(({ alertProposal, alertChange }) => [
    ...(alertProposal ? [alertProposal.symbol] : []),
    ...(alertChange?.items ?? []).map(({ symbol }) => symbol),
  ])
  return new Set(symbols).size === 1 ? symbols[0] : undefined
}

function AgentAlertListView({ symbol }: { symbol: string }) {
  const { t } = useI18n()
  const { list, preview, setPreview, error, managing, refresh, confirm } = useAgentAlertList(symbol)
  return (
    <section className="agent-alerts" aria-label={t('chartAgent.alerts.listAria')}>
      {!list && !error && <SkeletonRows />}
      {list && <h4>{t('chartAgent.alerts.ruleCount', { symbol, count: list.alerts.length })}</h4>}
      {list?.alerts.length === 0 && <p className="action-card__note">{t('chartAgent.alerts.empty')}</p>}
      <ul>
        {list?.alerts.map((alert) => (
          <li key={alert.id}>
            <AlertTexts alert={alert} />
            {preview?.id === alert.id ? (
              <ConfirmedChange
                enabled={preview.enabled}
                busy={managing}
                onCancel={() => setPreview(undefined)}
                onConfirm={() => void confirm()}
              />
            ) : (
              <ChangeButton alert={alert} disabled={managing} onPreview={setPreview} />
            )}
          </li>
        ))}
      </ul>
      {error && (
        <p className="action-card__error" role="alert">
          <span>{error}</span>
          <Button size="sm" variant="ghost" onClick={refresh}>
            {t('agentCards.error.action.retry')}
          </Button>
        </p>
      )}
    </section>
  )
}

function AlertTexts({ alert }: { alert: CloudAlertRule }) {
  const { t } = useI18n()
  const fields = cloudRuleToAlert(alert)
  return (
    <span className="agent-alerts__rule">
      {fields ? alertSentence(fields, t) : alert.name}
      <span className="action-card__note">{cloudStatusChip(alert, t).label}</span>
    </span>
  )
}

interface ChangeButtonProps {
  alert: CloudAlertRule
  disabled: boolean
  onPreview: (preview: { id: string; enabled: boolean }) => void
}

function ChangeButton({ alert, disabled, onPreview }: ChangeButtonProps) {
  const { t } = useI18n()
  const change = changeOf(alert)
  if (!change) return <span className="action-card__note">{t('chartAgent.alerts.manageElsewhere')}</span>
  const preview = () => onPreview({ id: alert.id, enabled: change === 'resume' })
  return (
    <Button size="sm" variant="ghost" disabled={disabled} onClick={preview}>
      {t(`chartAgent.alerts.${change}`)}
    </Button>
  )
}

interface ConfirmedChangeProps {
  enabled: boolean
  busy: boolean
  onCancel: () => void
  onConfirm: () => void
}

function ConfirmedChange({ enabled, busy, onCancel, onConfirm }: ConfirmedChangeProps) {
  const { t } = useI18n()
  return (
    <>
      <Button size="sm" variant="ghost" disabled={busy} onClick={onCancel}>
        {t('chartAgent.common.cancel')}
      </Button>
      <Button size="sm" loading={busy} onClick={onConfirm}>
        {t(`chartAgent.alerts.${enabled ? 'confirmResume' : 'confirmPause'}`)}
      </Button>
    </>
  )
}
