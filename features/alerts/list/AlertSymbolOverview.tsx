/*
 * Gathers the user's alerts into one row per instrument, with counts, a highlight for the
 * instrument on the active chart and a button that deletes the whole group. AllAlerts reads alerts
 * and names, has groupAlerts build the rows, and hands them to AlertSymbolOverview, which keeps no
 * state and reports clicks through onSelect and onDelete. The key from symbolCodeKey holds this
 * together: grouping, the highlight, the check after opening and the choice of alerts to delete
 * compare that key, not the raw code. Groups are built anew at each render, so they need no
 * syncing with the store.
 */
import { AlarmClock, Trash2 } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { stockOfCode } from '#features/alerts/rules/alertInstrument.ts'
import { removeAlerts, useAlertStore } from '#features/alerts/rules/AlertStore.ts'
import { useInstrumentNames, type InstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { resolveInstrumentId } from '#market-data/instruments/resolveInstrument.ts'
import type { Alert } from '#packages/core/alerts/Alert.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { openLookedUpSymbol } from '#state/workspace/symbols/openSymbol.ts'

/**
 * The counts overlap, so they need not add up to total: an enabled script alert that has triggered
 * is in all three.
 */
export interface AlertSymbolGroup {
  /**
   * For comparing groups only. Opening and display use code, which is the spelling of the group's
   * first alert.
   */
  key: string
  code: string
  /** The instrument's name in the reader's language. */
  name: string
  total: number
  enabledCount: number
  backtestCount: number
  triggeredCount: number
  /** What the service has found of the instrument itself. */
  status?: 'suspended' | 'expired'
}

interface AlertSymbolOverviewProps {
  groups: readonly AlertSymbolGroup[]
  currentSymbolKey: string
  onSelect: (group: AlertSymbolGroup) => void
  onDelete: (group: AlertSymbolGroup) => void
}

/** The overview with the user's alerts. Choosing an instrument opens it on the active chart. */
export function AllAlerts({ onOpened }: { onOpened: () => void }) {
  const { t } = useI18n()
  const names = useInstrumentNames()
  const alerts = useAlertStore((state) => state.alerts)
  const currentKey = useAppStore((state) => symbolCodeKey(selectCurrentStock(state)))

  // Choosing the instrument that is already on the chart skips the lookup and goes straight to
  // onOpened.
  async function open({ key, code }: AlertSymbolGroup): Promise<void> {
    if (key !== currentKey) {
      await openLookedUpSymbol(async (signal) => {
        // The answer is not used and a failure is swallowed, so an instrument that cannot be
        // looked up still opens from its code alone.
        await resolveInstrumentId({ code }, signal).catch(() => undefined)
        return stockOfCode(code)
      })
    }
    // Read afresh from the store, because currentKey belongs to the render in which the click
    // happened. If the chart holds another instrument after the wait, the panel stays as it is.
    if (symbolCodeKey(selectCurrentStock(useAppStore.getState())) !== key) return
    onOpened()
    // In a narrow window, the chart has come into view.
    eventBus.emit('switch-right-panel-tab', { tab: 'alerts' })
  }

  async function remove({ key, name, total }: AlertSymbolGroup): Promise<void> {
    const isConfirmed = await confirmDialog({
      title: t('alertsPanel.symbolDrawer.deleteAllConfirm'),
      message: `${name} · ${t('alertsPanel.symbolDrawer.stat', { count: total })}`,
      confirmText: t('alertsPanel.symbolDrawer.deleteAll'),
      variant: 'danger',
    })
    if (!isConfirmed) return
    // These alerts are from the same render as the total in the dialog, so the ids removed match
    // the number the user confirmed. An empty array makes flatMap drop alerts of other
    // instruments.
    removeAlerts(alerts.flatMap(({ id, code }) => (symbolCodeKey(code) === key ? id : [])))
  }

  return (
    <AlertSymbolOverview
      groups={groupAlerts(alerts, names)}
      currentSymbolKey={currentKey}
      onSelect={(group) => void open(group)}
      onDelete={(group) => void remove(group)}
    />
  )
}

export function AlertSymbolOverview({ groups, currentSymbolKey, onSelect, onDelete }: AlertSymbolOverviewProps) {
  const { t } = useI18n()
  if (groups.length === 0) {
    return <EmptyState icon={<Icon icon={AlarmClock} size="lg" />} title={t('alertsPanel.symbolDrawer.noAlerts')} />
  }
  // Total and enabled are shown even at 0, the other two only above it. With 3 alerts, none
  // enabled, 1 from a script and none triggered, the row gets three parts, and the false one is
  // filtered out where they are joined.
  const countsOf = ({ total, enabledCount, backtestCount, triggeredCount }: AlertSymbolGroup) => [
    t('alertsPanel.symbolDrawer.stat', { count: total }),
    t('alertsPanel.symbolDrawer.enabled', { count: enabledCount }),
    backtestCount > 0 && t('alertsPanel.symbolDrawer.backtest', { count: backtestCount }),
    triggeredCount > 0 && t('alertsPanel.symbolDrawer.triggered', { count: triggeredCount }),
  ]
  return (
    <section aria-label={t('alertsPanel.all')}>
      <div className="alerts-panel__bar">{t('alertsPanel.symbolDrawer.count', { count: groups.length })}</div>
      <ul className="alerts-panel__list">
        {groups.map((group) => (
          <li
            key={group.key}
            className="alert-row alert-row--group"
            aria-current={group.key === currentSymbolKey || undefined}
          >
            <button type="button" title={group.name} onClick={() => onSelect(group)}>
              <span className="alert-row__head">
                <span className="alert-row__cut">{group.name}</span>
                {group.name !== group.code && <span className="alert-row__aside">{group.code}</span>}
                {group.status && <Badge size="sm">{t(`alertsPanel.symbolDrawer.${group.status}`)}</Badge>}
              </span>
              <span className="alert-row__note">{countsOf(group).filter(Boolean).join(' · ')}</span>
            </button>
            <span className="alert-row__actions">
              <Tooltip content={t('alertsPanel.symbolDrawer.deleteAll')}>
                <IconButton
                  size="sm"
                  icon={<Icon icon={Trash2} size="sm" />}
                  aria-label={`${t('alertsPanel.symbolDrawer.deleteAll')} ${group.name}`}
                  onClick={() => onDelete(group)}
                />
              </Tooltip>
            </span>
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * A Map keeps keys in the order of their first insertion, so the groups follow the first alert of
 * each instrument.
 */
function groupAlerts(all: readonly Alert[], { titleOf }: InstrumentNames): AlertSymbolGroup[] {
  const byKey = new Map<string, Alert[]>()
  for (const alert of all) {
    const key = symbolCodeKey(alert.code)
    byKey.set(key, [...(byKey.get(key) ?? []), alert])
  }
  return Array.from(byKey, ([key, alerts]) => {
    // A key enters the map only together with an alert, so the first element is there.
    const { code } = alerts[0]!
    const count = (holds: (alert: Alert) => unknown) => alerts.filter(holds).length
    // One such alert marks the whole group, and expired wins over suspended: with one expired and
    // four stale alerts the status is 'expired'.
    const hasExpired = count(({ statusReason }) => statusReason === 'instrument_expired') > 0
    const isSuspended = count(({ lastEvaluationStatus }) => lastEvaluationStatus === 'stale') > 0
    return {
      key,
      code,
      name: titleOf(stockOfCode(code)).title,
      total: alerts.length,
      enabledCount: count(({ enabled }) => enabled),
      backtestCount: count(({ alertSource }) => alertSource === 'script'),
      triggeredCount: count(({ triggered }) => triggered),
      status: hasExpired ? 'expired' : isSuspended ? 'suspended' : undefined,
    }
  })
}
