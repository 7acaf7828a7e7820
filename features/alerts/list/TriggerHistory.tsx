/*
 * Lists the newest hits that the service has recorded, with the state of their deliveries, and
 * reads them again at intervals while a delivery is unfinished. The hits come from the service
 * through readHits and useServiceList, while the alert store supplies the time up to which history
 * is cleared. HitCard joins a hit with its notification and its alert from that store, either of
 * which may be absent. Clearing first hands the shown hits to the store, as the mark it sets
 * depends on what the store knows.
 */
import { History } from 'lucide-react'
import { useEffect } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { describeDateTime, formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge, type BadgeProps } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { alertsApi } from '#features/alerts/rules/alertsApi.ts'
import { findAlert, ingestLedgerEvents, useAlertStore } from '#features/alerts/rules/AlertStore.ts'
import { markHitRead } from '#features/notifications/notificationActions.ts'
import { prefetchInstrumentLookups } from '#market-data/instruments/resolveInstrumentIdsBatch.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { CloudAlertTriggerEvent, DeliveryAttempt } from '#packages/core/wire/alerts.ts'
import { alertTriggerFromHit, askAiAboutAlertTrigger } from './askAboutTrigger.ts'
import { fillText, readingText, ruleNameOf, serviceText } from './hitTexts.ts'
import { alertSentence } from './ruleTexts.ts'
import { useServiceList } from './useServiceList.tsx'

/**
 * Also decides the wording above the list. With 99 hits the count is given as the number of hits,
 * with 100 as the newest ones, since there may be more.
 */
const SHOWN_HITS = 100
/** How often the list is read while a delivery is still under way. */
const UNDER_WAY_POLL_MS = 2000

/**
 * The satisfies clause checks the tones but keeps the exact keys, so the lookup by status in
 * HitCard is checked against them.
 */
const DELIVERY_TONES = {
  pending: 'neutral',
  sent: 'success',
  retryable_failed: 'warning',
  permanent_failed: 'danger',
  failed: 'danger',
  skipped: 'neutral',
} satisfies Record<string, BadgeProps['tone']>

/**
 * A retryable failure counts as unfinished because its status may still change. The other statuses
 * are final here and do not keep the polling going.
 */
const isUnderWay = ({ status }: DeliveryAttempt) => status === 'pending' || status === 'retryable_failed'

async function readHits(): Promise<CloudAlertTriggerEvent[]> {
  const { data: hits } = await alertsApi.fetchTriggerEvents({ limit: SHOWN_HITS })
  await prefetchInstrumentLookups(hits.map(({ symbol }) => symbol))
  return hits
}

/** The newest hits, and where each was delivered. */
export function TriggerHistory() {
  const { t } = useI18n()
  const { items, reload, placeholder } = useServiceList(readHits)
  const clearedAt = useAlertStore((state) => state.historyClearedAt)
  // Looks at everything that was read, including hits hidden by clearing. Before the first answer
  // it is undefined and no timer starts.
  const isWaiting = items?.some(({ deliveryAttempts }) => deliveryAttempts.some(isUnderWay))
  useEffect(() => {
    // The effect depends on whether anything is waiting, not on the items, so with an unchanged
    // reload one interval runs on across reads and ends when the last delivery settles. Clearing
    // an undefined timer does nothing.
    const timer = isWaiting ? setInterval(() => void reload(), UNDER_WAY_POLL_MS) : undefined
    return () => clearInterval(timer)
  }, [isWaiting, reload])

  if (!items) return placeholder
  // Strictly later, so a hit at the very moment of the mark counts as cleared.
  const hits = items.filter(({ triggeredAt }) => Date.parse(triggeredAt) > clearedAt)
  if (hits.length === 0) {
    // Tells hits that have all been cleared from a service that has returned none.
    const title = t(`alertsPanel.${items.length > 0 ? 'noNewHits' : 'noHits'}`)
    return <EmptyState icon={<Icon icon={History} size="lg" />} title={title} />
  }
  const clear = () => {
    // The store clears up to its newest entry, and may not have heard of all that is shown.
    ingestLedgerEvents(hits)
    // Has to follow the ingest. If the store knew only a hit of 10:00 while one of 10:05 is shown,
    // clearing first would leave the later one on the list.
    useAlertStore.getState().clearHistory()
    useAlertStore.getState().clearNotifications()
  }
  return (
    <>
      <div className="alerts-panel__bar">
        <span>
          {t(`panelExtras.alertCloud.${hits.length < SHOWN_HITS ? 'hitsCount' : 'newestHits'}`, {
            count: hits.length,
          })}
        </span>
        <Button size="sm" variant="ghost" onClick={clear}>
          {t('alertsPanel.clearHistory')}
        </Button>
      </div>
      <ul className="alerts-panel__list">
        {hits.map((hit) => (
          <HitCard key={hit.id} hit={hit} />
        ))}
      </ul>
    </>
  )
}

function HitCard({ hit }: { hit: CloudAlertTriggerEvent }) {
  const { t } = useI18n()
  // The rule's name may turn out to be one of the instrument's.
  useInstrumentNames()
  const { symbol, triggeredAt, snapshotVersion: version, thesisFeedback } = hit
  // Matched by the id of the hit, not of the alert, since one alert can have many hits. Without a
  // notification there is no button to mark it read and there are no local delivery results.
  const notification = useAlertStore((state) =>
    state.notifications.find(({ triggerEventId }) => triggerEventId === hit.id),
  )
  const alert = findAlert(hit.alertId)
  /** The rule as it was at the hit, unless somebody has edited it since. */
  const rule = alert?.ruleVersion === version ? alert : undefined
  // The name comes from the alert even if it was edited later, and from the symbol if the alert is
  // gone. For a hit of version 2 on a rule now at 3, the current name is shown, but the sentence
  // and message are left out, as they might not describe what triggered.
  const name = ruleNameOf(alert ?? { code: symbol, name: '' })
  const context = alertTriggerFromHit(hit)
  // Joins two sources in one shape: the service's attempts except push, and the results kept with
  // the notification. The latter carry no count here, so they are entered as one attempt.
  const deliveries = [
    ...hit.deliveryAttempts
      .filter(({ channel }) => channel !== 'push')
      .map((attempt) => ({ ...attempt, message: attempt.lastErrorMessage })),
    ...(notification?.deliveryResults ?? []).map((result) => ({ ...result, attemptCount: 1 })),
  ]
  // Absent facts are falsy and are filtered out when joined. The symbol is left out if it already
  // serves as the name.
  const facts = [
    name !== symbol && symbol,
    fillText(hit),
    readingText(hit.alertType, symbol, hit.currentValue, rule),
    version > 1 && t('panelExtras.alertCloud.ruleVersion', { version }),
    thesisFeedback && t('panelExtras.alertCloud.thesis.closedLoop', thesisFeedback),
  ]
  // A badge can take focus only if it has a message, so that its tooltip can be reached by
  // keyboard. The number of attempts is shown from the second on.
  return (
    <li className="alert-row">
      <div className="alert-row__head">
        <span className="alert-row__cut">{name}</span>
        {context && (
          <span className="alert-row__actions">
            <AskAiButton
              mark
              scene="alert.triggered"
              target={context.alertName}
              onAsk={() => askAiAboutAlertTrigger(context)}
            />
          </span>
        )}
        <time className="alert-row__aside" dateTime={triggeredAt} title={describeDateTime(triggeredAt)}>
          {formatShortDateTime(triggeredAt)}
        </time>
      </div>
      {rule && <p className="alert-row__note">{alertSentence(rule, t)}</p>}
      {rule?.message && <p className="alert-row__note">{rule.message}</p>}
      <div className="alert-row__facts">
        <p className="alert-row__note">{facts.filter(Boolean).join(' · ')}</p>
        {notification && !notification.read && (
          <Button size="sm" variant="ghost" onClick={() => void markHitRead(hit.id)}>
            {t('panelExtras.alertCloud.markRead')}
          </Button>
        )}
      </div>
      {deliveries.length > 0 && (
        <div className="alert-row__deliveries" role="group" aria-label={t('panelExtras.alertCloud.deliveriesAria')}>
          {deliveries.map(({ channel, status, attemptCount: count, message }) => (
            <Tooltip key={channel} content={message && serviceText(message)}>
              <Badge size="sm" tone={DELIVERY_TONES[status]} tabIndex={message ? 0 : undefined}>
                {t('panelExtras.alertCloud.delivery.channelStatus', {
                  channel: t(`panelExtras.alertCloud.channel.${channel}`),
                  status: t(`panelExtras.alertCloud.delivery.${status}`),
                })}
                {count > 1 && t('panelExtras.alertCloud.delivery.attempts', { count })}
              </Badge>
            </Tooltip>
          ))}
        </div>
      )}
    </li>
  )
}
