/*
 * Shows the alerts of the user in four tabs, with a header for creating one and an editor that
 * loads when it is first needed. The open tab and the editor's request live in stores outside the
 * component, so a list, a button or a waiting prefill can all open the same editor through
 * editAlert. A visitor who asks for it is sent through the login first, and the request is carried
 * over to the panel of the signed-in user. Trouble with syncing is told in a line above the lists.
 */
import { AlarmClock, Plus, Settings2 } from 'lucide-react'
import { useCallback, useEffect, useRef, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { beforeNextKey } from '#app/kit/focus/beforeNextKey.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { StatusLine } from '#app/kit/status/StatusLine.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import { SignInPrompt } from '#features/account/SignInPrompt.tsx'
import { openSettings } from '#features/settings/openSettings.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { subscribeAlertPrefill, takeAlertPrefill } from '#state/alerts/alertPrefill.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { useAlertsTab, type AlertsTab } from './alertsTab.ts'
import type { EditorRequest } from './editor/alertDraft.ts'
import { editAlert, useAlertEditing } from './editor/alertEditing.ts'
import { AlertList } from './list/AlertList.tsx'
import { AllAlerts } from './list/AlertSymbolOverview.tsx'
import { CloudAlertManager } from './list/CloudAlertManager.tsx'
import { TriggerHistory } from './list/TriggerHistory.tsx'
import { useAlertStore } from './rules/AlertStore.ts'
import { cloudAlertSync } from './rules/CloudAlertSync.ts'
import { useAlertSyncStore } from './rules/syncStatus.ts'
import './AlertsPanel.css'

/**
 * The editor's code is fetched when a request first renders it, and not together with the panel.
 */
const AlertEditor = lazyWithRetry(() => import('./editor/AlertEditor.tsx'), 'AlertEditor', {
  displayKey: 'alertsPanel.create',
})

/**
 * The order here is the order of the tabs on screen. The Record type makes a tab without a label a
 * type error.
 */
const TABS: Record<AlertsTab, string> = {
  current: 'alertsPanel.current',
  all: 'alertsPanel.all',
  manage: 'alertsPanel.manage',
  history: 'alertsPanel.history',
}

/** It starts anew for each user, so that nothing that was read for one is left for the next. */
export function AlertsPanel() {
  // A user still in the store after signing out counts as none, so the key changes on login and on
  // logout alike.
  const userId = useAuthStore((state) => (state.isLoggedIn ? state.user?.id : undefined))
  return <Panel key={userId} hasUser={userId !== undefined} />
}

function Panel({ hasUser }: { hasUser: boolean }) {
  const { t } = useI18n()
  const count = useAlertStore((state) => state.alerts.length)
  // Selects a yes or no and not the stock itself, so changing from one symbol to another does not
  // render the panel again.
  const hasInstrument = useAppStore((state) => selectCurrentStock(state) !== null)
  const tab = useAlertsTab((state) => state.tab)
  const request = useAlertEditing((state) => state.request)
  // Reads the session and the chart when it is called, so it can keep one identity for the lists
  // without ever working on old values.
  const openEditor = useCallback((next: EditorRequest) => {
    if (isSignedIn()) return editAlert(next)
    // The account's chart may show another instrument than the visitor's.
    const stock = selectCurrentStock(useAppStore.getState())
    // Taken before the login starts. Without an instrument it is null, which spreads to nothing.
    const asked = stock && { code: toQualifiedCode(stock), name: stock.name }
    // The request's own fields are spread last and win over the instrument of the chart. A request
    // that is no prefill passes through unchanged.
    const showEditor = () => {
      eventBus.emit('open-alert-create')
      editAlert('prefill' in next ? { prefill: { ...asked, ...next.prefill } } : next)
    }
    requestLogin('account', { afterwards: showEditor })
  }, [])

  // The store outlives the panel, so leaving resets it. A change of user does so too, as the new
  // key unmounts the old panel.
  useEffect(() => () => useAlertsTab.setState(useAlertsTab.getInitialState()), [])
  useEffect(() => {
    const takePrefill = () => {
      // Signed out, it waits in its slot for the panel of the user who signs in.
      const prefill = isSignedIn() ? takeAlertPrefill() : null
      if (prefill) editAlert({ prefill })
    }
    // Covers a prefill that was left before this panel existed. The subscription covers those that
    // come later, and is released on unmount.
    takePrefill()
    return subscribeAlertPrefill(takePrefill)
  }, [])

  // The first alert replaces the button that made it, and a deleted one takes its buttons along. The keyboard stays here.
  const createButton = useRef<HTMLButtonElement>(null)
  const focusCreateButton = useCallback(() => createButton.current?.focus(), [])
  const isEditing = request !== null
  // The cleanup exists only while a request is open, so it runs when the editor closes or the
  // panel goes away. The focus moves only if it has fallen back to the body, and is not taken from
  // an element that already holds it.
  useEffect(() => {
    if (!isEditing) return undefined
    // The editor has gone by then, and gives the focus back first.
    return () => void beforeNextKey(() => document.activeElement === document.body && focusCreateButton())
  }, [isEditing, focusCreateButton])
  // Without a request the editor is no longer rendered, and the cleanup above sees to the focus.
  const closeEditor = () => editAlert(null)

  // Manage and History are about the account and need a user. The other two tabs show their lists
  // to visitors as well.
  const forUser = (content: ReactNode) =>
    hasUser ? content : <SignInPrompt icon={AlarmClock} title={t('alertsPanel.signInFirst')} />
  // Inactive tabs are unmounted, so a list starts afresh whenever its tab is opened. The editor
  // needs a user besides a request, so a request alone shows nothing to a visitor.
  return (
    <Tabs className="alerts-panel" value={tab} onValueChange={setTab}>
      <PanelHeader
        title={t('alertsPanel.title')}
        count={count || undefined}
        actions={
          <>
            <Tooltip content={t('alertsPanel.settings')}>
              <IconButton
                icon={<Icon icon={Settings2} />}
                aria-label={t('alertsPanel.settings')}
                onClick={() => openSettings('alerts', 'alert-notifications')}
              />
            </Tooltip>
            <Tooltip content={t('alertsPanel.create')}>
              <IconButton
                ref={createButton}
                icon={<Icon icon={Plus} />}
                aria-label={t('alertsPanel.create')}
                disabled={!hasInstrument}
                onClick={hasInstrument ? () => openEditor({ prefill: {} }) : undefined}
              />
            </Tooltip>
          </>
        }
        tabs={
          <TabList aria-label={t('alertsPanel.title')}>
            {Object.entries(TABS).map(([value, labelKey]) => (
              <Tab key={value} value={value}>
                {t(labelKey)}
              </Tab>
            ))}
          </TabList>
        }
      />
      <SyncHealth />
      <TabPanel value="current" className="alerts-panel__page" unmountWhenInactive>
        <AlertList onOpenEditor={openEditor} onRemoved={focusCreateButton} />
      </TabPanel>
      <TabPanel value="all" className="alerts-panel__page" unmountWhenInactive>
        <AllAlerts onOpened={() => setTab('current')} />
      </TabPanel>
      <TabPanel value="manage" className="alerts-panel__page" unmountWhenInactive>
        {forUser(<CloudAlertManager />)}
      </TabPanel>
      <TabPanel value="history" className="alerts-panel__page" unmountWhenInactive>
        {forUser(<TriggerHistory />)}
      </TabPanel>
      {request && hasUser && (
        <LateBoundary screen={AlertEditor} onEscape={closeEditor}>
          <AlertEditor request={request} onClose={closeEditor} />
        </LateBoundary>
      )}
    </Tabs>
  )
}

/**
 * Used by the tab strip and by the list of all alerts, which leads to the current tab once an
 * instrument has been opened there.
 */
function setTab(tab: AlertsTab): void {
  useAlertsTab.setState({ tab })
}

/** Shows only when something is wrong. */
function SyncHealth() {
  const { t } = useI18n()
  const { phase, result } = useAlertSyncStore((state) => state.summary)
  const isUnreachable = useAlertSyncStore((state) => state.isUnreachable)
  // During a retry the phase is syncing, so the line stays, with its button loading, only while
  // the service still counts as unreachable. After a failed or partial sync it disappears until
  // the new result is in.
  if (!isUnreachable && phase !== 'failed' && phase !== 'partial') return null
  return (
    <StatusLine
      isFailure
      action={{
        label: t('common.retry'),
        onClick: () => void cloudAlertSync.syncNow(),
        loading: phase === 'syncing',
      }}
    >
      {isUnreachable ? t('alertsPanel.unreachable') : result?.message}
    </StatusLine>
  )
}
