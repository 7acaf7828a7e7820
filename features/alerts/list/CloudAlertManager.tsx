// The rules as the service holds them. An action goes straight to the service, and the store then reads its result.
import { AlarmClock } from 'lucide-react'
import { useCallback, useState } from 'react'
import { describeDateTime, formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { askForLaterLastDay } from '#features/alerts/editor/alertEditing.ts'
import { alertsApi } from '#features/alerts/rules/alertsApi.ts'
import { findAlert } from '#features/alerts/rules/AlertStore.ts'
import { cloudAlertSync } from '#features/alerts/rules/CloudAlertSync.ts'
import { prefetchInstrumentLookups } from '#market-data/instruments/resolveInstrumentIdsBatch.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { Alert } from '#packages/core/alerts/Alert.ts'
import { isDeliveryFailedStop } from '#packages/core/alerts/alertDelivery.ts'
import { cloudRuleToAlert, cloudRuleToAlertFields } from '#packages/core/alerts/cloudRuleToAlert.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { AlertChannels, CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { DeliveryFailureNotice } from './DeliveryFailureNotice.tsx'
import { ruleNameOf, serviceText } from './hitTexts.ts'
import { cloudCompileText, cloudStatusChip, deliveryChannelsText, lastCheckText } from './ruleStatus.ts'
import { alertSentence, scriptTitleOf } from './ruleTexts.ts'
import { StatusChip } from './StatusChip.tsx'
import { useServiceList } from './useServiceList.tsx'

type Section = 'details' | 'versions'

/**
 * The open section belongs to the list, not to the card, and onChanged is awaited before a card
 * stops being busy.
 */
interface RuleCardProps {
  rule: CloudAlertRule
  openSection: Section | undefined
  onToggle: (section: Section) => void
  onChanged: () => Promise<void>
}

/** Newest first, with the deleted ones last. */
async function readRules(): Promise<CloudAlertRule[]> {
  const rules = await alertsApi.getAll({ withDeleted: true })
  // Awaited before the rules are handed over, so the list is drawn only once this batch has
  // finished.
  await prefetchInstrumentLookups(rules.map(({ symbol }) => symbol))
  // The sort compares only 0 for live with 1 for deleted. As it is stable, the reversed order
  // survives within both halves: A, B (deleted), C becomes C, B, A and then C, A, B. This relies
  // on the service listing the oldest first.
  return rules.reverse().sort((a, b) => Number(!!a.deletedAt) - Number(!!b.deletedAt))
}

export function CloudAlertManager() {
  const { t } = useI18n()
  const { items: rules, reload, placeholder } = useServiceList(readRules)
  // A single value for the whole list, so at most one section of one rule is open. Being held by
  // rule id, it survives a reload that moves the rule to another place.
  const [open, setOpen] = useState<{ ruleId: string; section: Section }>()
  // No rules yet is different from an empty list: until there is an answer, the placeholder from
  // useServiceList stands here.
  if (!rules) return placeholder
  if (rules.length === 0)
    return <EmptyState icon={<Icon icon={AlarmClock} size="lg" />} title={t('alertsPanel.symbolDrawer.noAlerts')} />
  return (
    <ul className="alerts-panel__list">
      {rules.map((rule) => {
        const openSection = open?.ruleId === rule.id ? open.section : undefined
        // Pressing the open section closes it, and pressing another replaces it, also across
        // rules: with versions open on rule A, pressing details on rule B closes those of A.
        const onToggle = (section: Section) =>
          setOpen(section === openSection ? undefined : { ruleId: rule.id, section })
        return <RuleCard key={rule.id} rule={rule} openSection={openSection} onToggle={onToggle} onChanged={reload} />
      })}
    </ul>
  )
}

/**
 * The card never changes the rule it was given. Its writes go through act, and the new state
 * arrives as a new rule once onChanged has read the list again.
 */
function RuleCard({ rule, openSection, onToggle, onChanged }: RuleCardProps) {
  const { t } = useI18n()
  // The rule's name may turn out to be one of the instrument's.
  useInstrumentNames()
  /** The version that is being restored, or true for another action. */
  const [busy, setBusy] = useState<number | boolean>(false)
  // ruleVersion goes along with each write as the version that the card was showing when the user
  // acted.
  const { id, ruleVersion, deletedAt, triggeredAt } = rule
  // This may be undefined for a rule that has no alert form, so the uses below guard against it.
  const alert = cloudRuleToAlert(rule)
  const name = ruleNameOf({ ...rule, code: rule.symbol })

  // Runs one action and answers whether it succeeded, showing a failure as a toast instead of
  // throwing. The answer reaches the caller only after the list has been read again, since the
  // finally block is awaited first.
  async function act(key: number | true, failureKey: string, work: () => Promise<unknown>): Promise<boolean> {
    // A number marks the version being restored, so only its own button says so. True puts the
    // pause or resume button into its loading state.
    setBusy(key)
    try {
      await work()
      return true
    } catch (error) {
      notify.error(t(failureKey, { message: messageOf(error) }))
      return false
    } finally {
      // Also after a failure, which may be a conflict with a version that this list has not seen.
      cloudAlertSync.requestRuleRefreshAfterTrigger()
      // Awaited before busy is cleared. Otherwise the restore buttons would be enabled again while
      // the card still holds the old ruleVersion.
      await onChanged()
      setBusy(false)
    }
  }
  /** Opens the editor in place of starting a rule whose last day has passed. */
  function needsLaterLastDay(): boolean {
    // The copy in the alert store goes first, and the converted rule stands in when there is none.
    // With neither, there is no last day to ask about and the start goes ahead.
    const edited = findAlert(id) ?? alert
    return edited !== undefined && askForLaterLastDay(edited)
  }
  async function toggleRuleEnabled(): Promise<void> {
    // Only a start is checked. Pausing a rule whose last day has passed needs no new date.
    if (!rule.enabled && needsLaterLastDay()) return
    await act(true, 'panelExtras.alertCloud.actionFailed', () =>
      alertsApi.update(id, { enabled: !rule.enabled, ruleVersion }),
    )
  }
  // The first number is the version to bring back, the last the one the rule is on: going from 5
  // back to 3 sends 3 and then 5.
  const restoreRuleVersion = (version: number) =>
    act(version, 'panelExtras.alertCloud.snapshotRestoreFailed', () =>
      alertsApi.activateRuleSnapshot(id, version, ruleVersion),
    )
  // Both ways on from a delivery failure end here. It also answers false when the editor opens
  // instead, so the caller's form stays as it was.
  async function resumeRuleAfterDeliveryFailure(makePatch: () => Promise<Partial<AlertChannels>>): Promise<boolean> {
    if (needsLaterLastDay()) return false
    return act(true, 'panelExtras.alertCloud.actionFailed', async () => {
      // The patch is made inside act, so a failure while making it is reported like a failed
      // update, and no update is sent. The channel change and the restart travel in one request,
      // and enabled and ruleVersion come after the spread so that the patch cannot override them.
      await alertsApi.update(id, { ...(await makePatch()), enabled: true, ruleVersion })
      notify.success(t('panelExtras.alertCloud.deliveryFailure.resumed'))
    })
  }

  // Parts that do not apply are falsy and are filtered out where the line is joined. Version 1
  // goes unmentioned, and for a deleted rule the time of deletion takes the place of the last hit.
  const facts = [
    ruleVersion > 1 && t('panelExtras.alertCloud.ruleVersion', { version: ruleVersion }),
    t('panelExtras.alertCloud.hitsCount', { count: rule.triggerCount }),
    alert?.aiThesisContext && t('panelExtras.alertCloud.aiThesisBadge'),
    deletedAt
      ? t('panelExtras.alertCloud.deletedAt', { time: formatShortDateTime(deletedAt) })
      : triggeredAt && t('panelExtras.alertCloud.lastTriggeredAt', { time: formatShortDateTime(triggeredAt) }),
  ]
  // A deleted rule gets no notice, as it cannot be resumed from here. A null reason is turned into
  // undefined, the form in which the check takes a missing one.
  const hasFailed = !deletedAt && isDeliveryFailedStop({ ...rule, statusReason: rule.statusReason ?? undefined })
  return (
    <li className="alert-row" data-off={deletedAt && ''}>
      <div className="alert-row__head">
        <span className="alert-row__cut" title={name}>
          {name}
        </span>
        <StatusChip chip={cloudStatusChip(rule, t)} />
      </div>
      <p className="alert-row__note">
        {[rule.symbol !== name && rule.symbol, alert && alertSentence(alert, t)].filter(Boolean).join(' · ')}
      </p>
      {rule.message && <p className="alert-row__note">{rule.message}</p>}
      {hasFailed && (
        <DeliveryFailureNotice rule={rule} isBusy={busy !== false} onResume={resumeRuleAfterDeliveryFailure} />
      )}
      <p className="alert-row__note" title={describeDateTime(deletedAt ?? triggeredAt)}>
        {facts.filter(Boolean).join(' · ')}
      </p>
      <div className="alert-row__buttons">
        <Button size="sm" variant="ghost" aria-expanded={openSection === 'details'} onClick={() => onToggle('details')}>
          {openSection === 'details' ? t('panelExtras.alertCloud.collapseDetail') : t('panelExtras.alertCloud.detail')}
        </Button>
        {!deletedAt && (
          <Button size="sm" variant="ghost" loading={busy === true} onClick={() => void toggleRuleEnabled()}>
            {rule.enabled ? t('panelExtras.alertCloud.pause') : t('panelExtras.alertCloud.resume')}
          </Button>
        )}
        <Button
          size="sm"
          variant="ghost"
          aria-expanded={openSection === 'versions'}
          onClick={() => onToggle('versions')}
        >
          {openSection === 'versions'
            ? t('panelExtras.alertCloud.collapseVersions')
            : t('panelExtras.alertCloud.versionHistory')}
        </Button>
      </div>
      {openSection === 'details' && <Details rule={rule} />}
      {openSection === 'versions' && (
        <Versions rule={rule} busy={busy} onRestore={(version) => void restoreRuleVersion(version)} />
      )}
    </li>
  )
}

function Details({ rule }: { rule: CloudAlertRule }) {
  const { t } = useI18n()
  // An empty object stands in for a rule that cannot be converted, so reading strategyId gives
  // undefined and its row drops out.
  const alert: Partial<Alert> = cloudRuleToAlert(rule) ?? {}
  // The desktop setting is read from the alert in the local store, not from the service's rule.
  // Without a local alert it counts as off.
  const hasDesktop = findAlert(rule.id)?.notificationSettings.desktopNotification ?? false
  // Each key is both the label to translate and the React key, and the order written here is the
  // order shown. Rows without a value are dropped.
  const rows = Object.entries({
    'panelExtras.alertCloud.createdAt': describeDateTime(rule.createdAt),
    'panelExtras.alertCloud.expiresAt': describeDateTime(rule.expiresAt),
    'panelExtras.alertCloud.source':
      rule.type === 'script'
        ? t('panelExtras.alertCloud.createdFromBacktest')
        : t('panelExtras.alertCloud.sourcePanel'),
    'panelExtras.alertCloud.strategyName': scriptTitleOf(alert),
    'panelExtras.alertCloud.strategyLocator': alert.strategyId,
    'panelExtras.alertCloud.lastChecked': lastCheckText(rule, t),
    'panelExtras.alertCloud.cloudCompile': cloudCompileText(rule, t),
    'panelExtras.alertCloud.notifyChannels': deliveryChannelsText(rule, hasDesktop, t),
  }).filter(([, value]) => value)
  return (
    <section aria-label={t('panelExtras.alertCloud.detailTitle')}>
      <dl className="alert-row__details">
        {rows.map(([labelKey, value]) => (
          <div key={labelKey}>
            <dt>{t(labelKey)}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {rule.lastEvaluationMessage && (
        <p className="alert-row__note">
          {t('panelExtras.alertCloud.checkNote', { message: serviceText(rule.lastEvaluationMessage) })}
        </p>
      )}
    </section>
  )
}

/**
 * Mounted only while its section is open, so the snapshots are not requested for cards that stay
 * closed.
 */
function Versions({
  rule,
  busy,
  onRestore,
}: {
  rule: CloudAlertRule
  busy: number | boolean
  onRestore: (version: number) => void
}) {
  const { t } = useI18n()
  const { id, ruleVersion } = rule
  // The callback does not use ruleVersion. It is a dependency so that a new version gives the
  // callback a new identity and the snapshots are asked for again, for instance after a restore.
  const {
    value: versions,
    error,
    reload,
  } = useAnswer(
    // Each version of the rule adds one.
    // oxlint-disable-next-line react-hooks/exhaustive-deps
    useCallback(() => alertsApi.fetchRuleSnapshots(id), [id, ruleVersion]),
  )

  // An error takes over only while there is nothing to show. A list that is still held stays on
  // screen even if a later read fails.
  if (!versions && error !== undefined) {
    return (
      <p className="alert-row__note">
        {t('alertsPanel.loadFailed')}{' '}
        <Button size="sm" onClick={reload}>
          {t('common.retry')}
        </Button>
      </p>
    )
  }
  if (!versions) return <p className="alert-row__note">{t('panelExtras.alertCloud.readingVersions')}</p>
  if (versions.length === 0) return <p className="alert-row__note">{t('panelExtras.alertCloud.noVersions')}</p>
  // Two versions may differ in nothing but their message, which the service has as their name.
  const nameOf = (name: string) => ruleNameOf({ code: rule.symbol, name })
  // A version's name is added only if ruleNameOf makes something else of it than of an empty name.
  // The current version and those of a deleted rule cannot be restored. During any action on the
  // card the restore buttons are disabled, but only the one whose version equals busy reads as
  // restoring.
  return (
    <ul className="alerts-panel__list">
      {versions.map(({ version, activatedAt, name, snapshot }) => (
        <li key={version} className="alert-row__facts alert-row__version">
          <p className="alert-row__note">
            {version === ruleVersion
              ? t('panelExtras.alertCloud.versionLabelCurrent', { version })
              : t('panelExtras.alertCloud.versionLabel', { version })}
            {` · ${formatShortDateTime(activatedAt)}`}
            <span>{alertSentence(cloudRuleToAlertFields(snapshot) ?? {}, t)}</span>
            {nameOf(name) !== nameOf('') && <span>{name}</span>}
          </p>
          {version !== ruleVersion && !rule.deletedAt && (
            <Button size="sm" variant="secondary" disabled={busy !== false} onClick={() => onRestore(version)}>
              {busy === version ? t('panelExtras.alertCloud.restoring') : t('panelExtras.alertCloud.restoreVersion')}
            </Button>
          )}
        </li>
      ))}
    </ul>
  )
}
