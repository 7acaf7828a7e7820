/*
 * Shows the alerts of the current instrument, with a switch, an edit button and a delete button on
 * each. The alerts come from one store, and how far each one has been saved to the cloud from
 * another, looked up by the alert's id. A row joins the two: trouble with saving takes precedence
 * over what the service last reported about the rule. Editing is handed to the owner through a
 * callback, while switching and deleting go straight to the store.
 */
import { AlarmClock, Pencil, Trash2 } from 'lucide-react'
import { memo } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { describeDateTime, formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import type { EditorRequest } from '#features/alerts/editor/alertDraft.ts'
import { askForLaterLastDay } from '#features/alerts/editor/alertEditing.ts'
import { useAlertStore } from '#features/alerts/rules/AlertStore.ts'
import { cloudAlertSync } from '#features/alerts/rules/CloudAlertSync.ts'
import { useAlertSyncStore, type CloudAlertRuleStatus } from '#features/alerts/rules/syncStatus.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { Alert } from '#packages/core/alerts/Alert.ts'
import { frequencyOf } from '#packages/core/alerts/cloudAlertPayload.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { noteFirstSync, useFirstSync } from '#state/sync/firstSync.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { serviceText } from './hitTexts.ts'
import { cloudStatusChip, type AlertStatusChip } from './ruleStatus.ts'
import { alertSentence } from './ruleTexts.ts'
import { StatusChip } from './StatusChip.tsx'

interface AlertListProps {
  onOpenEditor: (request: EditorRequest) => void
  onRemoved: () => void
}

/** The alerts of the active chart's instrument, newest first. */
export function AlertList({ onOpenEditor, onRemoved }: AlertListProps) {
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  const stock = useAppStore(selectCurrentStock)
  const key = symbolCodeKey(stock)
  // The filter runs outside the selector on purpose. Inside it, each call would return a new
  // array, which a store that compares by identity takes for a change. Both codes go through
  // symbolCodeKey, so they are compared by key and not as written.
  const alerts = useAlertStore((state) => state.alerts).filter(({ code }) => symbolCodeKey(code) === key)
  const firstSync = useFirstSync('alerts')
  const name = stock && titleOf(stock).title
  // Used twice, as the action of the empty state and as the button above the list.
  const newPriceAlert = {
    label: t('alertsPanel.priceAlert'),
    onClick: () => onOpenEditor({ prefill: { type: 'price' } }),
  }
  // Waiting and failure matter only while there is nothing to show; alerts that are already here
  // are listed whatever the first sync does.
  if (alerts.length === 0 && firstSync === 'waiting') return <SkeletonRows />
  if (alerts.length === 0 && firstSync === 'failed') {
    return <ErrorState message={t('alertsPanel.loadFailed')} onRetry={readAgain} />
  }
  // Comes after the two checks above, so the list isn't called empty while the first sync is still
  // waiting or has failed.
  if (alerts.length === 0) {
    return (
      <EmptyState
        icon={<Icon icon={AlarmClock} size="lg" />}
        title={name ? t('alertsPanel.emptyTitle', { name }) : t('alertsPanel.symbolDrawer.noAlerts')}
        description={t('alertsPanel.emptyText')}
        action={stock && newPriceAlert}
      />
    )
  }
  // `toReversed` returns a copy, so the order in the store is left alone.
  return (
    <>
      <div className="alerts-panel__bar">
        <span>{name}</span>
        <Button size="sm" variant="ghost" onClick={newPriceAlert.onClick}>
          {newPriceAlert.label}
        </Button>
      </div>
      <ul ref={listAsOneStop} className="alerts-panel__list">
        {alerts.toReversed().map((alert) => (
          <AlertRow key={alert.id} alert={alert} onOpenEditor={onOpenEditor} onRemoved={onRemoved} />
        ))}
      </ul>
    </>
  )
}

/**
 * Noting the new start first takes the list out of its failed state. In the other order, an
 * outcome reported at once could be overwritten by 'begun'.
 */
function readAgain(): void {
  noteFirstSync('alerts', 'begun')
  cloudAlertSync.requestCatchUpAfterReconnect()
}

/**
 * `memo` spares a row only while its props stay identical, so the owner should pass callbacks that
 * don't change with each render.
 */
const AlertRow = memo(function AlertRow({ alert, onOpenEditor, onRemoved }: AlertListProps & { alert: Alert }) {
  const { t } = useI18n()
  // Selects the status of this alert alone, so news about another one doesn't redraw the row.
  const saving = useAlertSyncStore((state) => state.statusByClientId.get(alert.id))
  // Read without subscribing, as only the two actions are needed here.
  const { toggleAlert, removeAlert } = useAlertStore.getState()
  const sentence = alertSentence(alert, t)
  const hasFailed = saving?.phase === 'retry' || saving?.phase === 'rejected'
  // While saving has failed, its message replaces the service's note on the rule, and the row
  // offers a retry beside it.
  const problem = hasFailed ? saving.message : noteOf(alert, t)

  function toggle(): void {
    // Switching off goes through at once. Switching on first calls askForLaterLastDay, and if that
    // returns true the alert isn't toggled here.
    if (alert.enabled || !askForLaterLastDay(alert)) toggleAlert(alert.id)
  }

  async function remove(): Promise<void> {
    const texts = {
      title: t('alertsPanel.deleteConfirm'),
      message: sentence,
      confirmText: t('alertsPanel.deleteAlert'),
    }
    // Nothing is removed until the user confirms, and the dialog repeats the alert's sentence to
    // show which one is meant.
    if (!(await confirmDialog({ ...texts, variant: 'danger' }))) return
    removeAlert(alert.id)
    // Runs after the removal, so the owner finds the alert already gone from the store.
    onRemoved()
  }

  return (
    <li className="alert-row" data-off={alert.enabled ? undefined : ''}>
      <div className="alert-row__head">
        <span className="alert-row__title">{sentence}</span>
        <Switch size="sm" aria-label={sentence} checked={alert.enabled} onChange={toggle} />
      </div>
      {alert.message && <p className="alert-row__note">{alert.message}</p>}
      <div className="alert-row__facts">
        <StatusChip chip={chipOf(alert, saving, t)} />
        <span className="alert-row__cut" title={describeDateTime(alert.triggeredAt) || undefined}>
          {alert.triggeredAt
            ? t('panelExtras.alertCloud.lastTriggeredAt', { time: formatShortDateTime(alert.triggeredAt) })
            : t(`panelExtras.alertCreate.frequency.${frequencyOf(alert)}`)}
        </span>
        <span className="alert-row__actions">
          <IconButton
            size="sm"
            icon={<Icon icon={Pencil} size="sm" />}
            aria-label={`${t('alertsPanel.edit')} ${sentence}`}
            onClick={() => onOpenEditor({ alert })}
          />
          <IconButton
            size="sm"
            icon={<Icon icon={Trash2} size="sm" />}
            aria-label={`${t('alertsPanel.delete')} ${sentence}`}
            onClick={() => void remove()}
          />
        </span>
      </div>
      {problem && (
        <div className="alert-row__facts">
          <p className="alert-row__note">{problem}</p>
          {hasFailed && (
            <Button size="sm" variant="secondary" onClick={() => cloudAlertSync.retryNow(alert.id)}>
              {t('common.retry')}
            </Button>
          )}
        </div>
      )}
    </li>
  )
})

/** What the service last said of a rule counts only while the service has the rule as it is here. */
function chipOf(alert: Alert, saving: CloudAlertRuleStatus | undefined, t: Translate): AlertStatusChip {
  // The order decides: a failed save is shown even if a switch on or off is still pending.
  if (saving?.phase === 'rejected') return { label: t('alertsPanel.save.rejected'), tone: 'danger' }
  if (saving?.phase === 'retry') return { label: t('alertsPanel.save.retry'), tone: 'warning' }
  // A pending `enablementIntent` counts as syncing even when the sync store has no status for the
  // alert.
  if (saving?.phase === 'syncing' || alert.enablementIntent)
    return { label: t('alertsPanel.save.syncing'), tone: 'muted' }
  // Reached only when no save is failing or under way. The chip reads `status`, so the alert's
  // `runtimeStatus` is passed under that name.
  return cloudStatusChip({ ...alert, status: alert.runtimeStatus }, t)
}

function noteOf(
  { enabled, deliveryFailure, lastEvaluationStatus, lastEvaluationMessage }: Alert,
  t: Translate,
): string | undefined {
  // An alert that is off shows only why delivery failed, if it did; its last evaluation no longer
  // matters.
  if (!enabled) return deliveryFailure && serviceText(deliveryFailure.message)
  // Warming has a text of its own, which goes before any message that came with it.
  if (lastEvaluationStatus === 'warming') return t('panelExtras.alertCloud.eval.warming')
  return lastEvaluationMessage && serviceText(lastEvaluationMessage)
}
