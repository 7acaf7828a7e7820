/*
 * Renders the watchlist with its header, group tabs, status lines and rows, along with the dialogs
 * that open from it. WatchlistPane reads the chart's stock and the holdings state from the app
 * store, builds the controller and hands them to WatchlistPanel, which passes the controller on to
 * the parts that need it. One state value says which dialog is open, so the menu, the phone list
 * and the dialogs themselves all open and close through setDialog. While the holdings tab is
 * active, the panel returns early with the holdings pane in place of the list.
 */
import { ListFilter, Plus, Star } from 'lucide-react'
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { StatusLine } from '#app/kit/status/StatusLine.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { hasPagePart } from '#app/platform/pageParts.ts'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import { DailyBriefEntry } from '#features/daily-brief/DailyBriefEntry.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import {
  countByGroup,
  watchlistEntryKey,
  watchlistHasCode,
  type WatchlistGroup,
} from '#state/watchlist/watchlistItems.ts'
import { ALL_GROUPS, HOLDINGS_TAB } from '#state/watchlist/watchlistSlice.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { addToActiveGroup } from './addToWatchlist.ts'
import { GroupNameDialog } from './groups/GroupNameDialog.tsx'
import { ownGroupsOf, withDefaultGroup } from './groups/groupNames.ts'
import { WatchlistBreadthBar } from './groups/WatchlistBreadthBar.tsx'
import { WatchlistGroupTabs } from './groups/WatchlistGroupTabs.tsx'
import { WatchlistRowMenus } from './groups/WatchlistRowMenus.tsx'
import { importWatchlistStocks } from './import/importWatchlistStocks.ts'
import { WatchlistList } from './list/WatchlistList.tsx'
import { PhoneWatchlist } from './phone/PhoneWatchlist.tsx'
import { WatchlistGroupSheet } from './phone/WatchlistGroupSheet.tsx'
import { WatchlistResonanceBar } from './resonance/WatchlistResonanceBar.tsx'
import { useWatchlistController, type WatchlistController } from './useWatchlistController.ts'
import { WatchlistPanelMenu } from './WatchlistPanelMenu.tsx'
import './WatchlistPanel.css'

/**
 * The import dialog is first rendered when the user chooses to import, so showing the panel
 * doesn't have to wait for its code.
 */
const WatchlistImportDialog = lazyWithRetry(
  () => import('./import/WatchlistImportDialog.tsx'),
  'WatchlistImportDialog',
  { displayKey: 'panelExtras.batchImport.title' },
)

const WatchlistHoldingsPane = lazyWithRetry(
  () => import('#features/holdings/pane/WatchlistHoldingsPane.tsx'),
  'WatchlistHoldingsPane',
  { displayKey: 'rightPanel.groups.holdings' },
)

interface WatchlistPanelProps {
  controller: WatchlistController
  currentSymbol: StockInfo | null
  setCurrentSymbol: (stock: StockInfo) => void
  openStockPicker: () => void
}

/**
 * A union rather than separate flags, so at most one dialog is open and it carries what it needs.
 * In the 'name' case a group means rename, and undefined means create.
 */
type OpenDialog =
  | { kind: 'import' }
  | { kind: 'name'; group: WatchlistGroup | undefined }
  | { kind: 'groups'; stock: StockInfo }

/** The panel beside the workbench's active chart. It is mounted only while it shows. */
export function WatchlistPane() {
  // The selector yields a boolean, so this subscription changes only on entering or leaving the
  // holdings tab, not on a switch between two groups. Its negation enables the controller, because
  // no rows of the list are rendered while the holdings show.
  const showsHoldings = useAppStore((state) => isHoldingsTab(state.watchlistActiveGroup))
  return (
    <WatchlistPanel
      controller={useWatchlistController({ enabled: !showsHoldings })}
      currentSymbol={useAppStore(selectCurrentStock)}
      setCurrentSymbol={(stock) => void selectChartSymbol(stock)}
      openStockPicker={() => useAppStore.getState().openStockPicker('watchlist')}
    />
  )
}

/**
 * The rest object holds currentSymbol and setCurrentSymbol. Both kinds of list get them unchanged
 * through the list object below, so a prop added to the interface reaches the lists too unless it
 * is taken out here.
 */
export function WatchlistPanel({ controller, openStockPicker, ...chart }: WatchlistPanelProps) {
  const { t } = useI18n()
  const { watchlist, watchlistGroups, watchlistGroupAssign, activeGroup, resonance } = controller
  const showsHoldings = isHoldingsTab(controller.watchlistActiveGroup)
  // The open dialog is kept under the user's id, which is undefined while the auth store has no
  // user.
  const [dialog, setDialog] = useStateOf<OpenDialog | null>(
    useAuthStore((auth) => auth.user?.id),
    null,
  )
  // Without groups of the user's own, this is empty and doesn't hold the default group alone. The
  // tabs then offer just the whole list and, where the page has it, the holdings, and the menu
  // finds no group to clear.
  const groups = ownGroupsOf(watchlistGroups).length > 0 ? withDefaultGroup(watchlistGroups) : []
  const counts = useMemo(() => countByGroup(watchlistGroupAssign, watchlist), [watchlistGroupAssign, watchlist])
  // The whole list takes its count from the watchlist itself, since a stock can be in several
  // groups: two stocks that are both in two groups would add up to four. A group that is missing
  // from the map counts as zero.
  const countOf = (groupId: string) => (groupId === ALL_GROUPS ? watchlist.length : (counts.get(groupId) ?? 0))
  const addLabel = t('rightPanel.watchlist.add')
  const isPhone = usePhoneLayout()
  const list = { controller, ...chart }
  // Built before the branch below because both layouts show it. Without the tabs above the
  // holdings pane, there would be no way back from it to the list.
  const tabs = (
    <WatchlistGroupTabs
      groups={groups}
      activeGroup={showsHoldings ? HOLDINGS_TAB : activeGroup}
      countOf={countOf}
      onChange={controller.setActiveGroup}
    />
  )

  // React needs the same hooks in the same order at each render, so the hooks of this component
  // all stand above this return. The dialogs are rendered only in the other branch, so none shows
  // over the holdings.
  if (showsHoldings) {
    return (
      <div className="watchlist" data-shortcut-scope="chart">
        <PanelHeader title={t('rightPanel.watchlist.title')} />
        {tabs}
        <LateBoundary screen={WatchlistHoldingsPane} fallback={<SkeletonRows />}>
          <WatchlistHoldingsPane />
        </LateBoundary>
      </div>
    )
  }

  // Keying the lists by activeGroup mounts a new one for each group, so state inside a list
  // doesn't carry over to the next. The group sheet stays mounted and is told whether it is open,
  // while the name and import dialogs exist only while open and so start afresh each time.
  return (
    <div className="watchlist" data-shortcut-scope="chart">
      <PanelHeader
        title={t('rightPanel.watchlist.title')}
        count={controller.filteredWatchlist.length}
        actions={
          <>
            {isPhoneSurfaceShown() && <DailyBriefEntry iconSize={20} />}
            <WatchCurrentButton watchlist={watchlist} stock={chart.currentSymbol} />
            <IconButton
              size="sm"
              icon={<Icon icon={Plus} />}
              aria-label={addLabel}
              title={addLabel}
              data-guide-target="add-watchlist-btn"
              onClick={openStockPicker}
            />
            <WatchlistPanelMenu
              controller={controller}
              group={groups.find(({ id }) => id === activeGroup)}
              onImport={() => setDialog({ kind: 'import' })}
              onNameGroup={(group) => setDialog({ kind: 'name', group })}
            />
          </>
        }
      />
      {tabs}
      <StatusLines controller={controller} />
      {resonance.isOn && (
        <WatchlistResonanceBar
          hasIssues={resonance.hasIssues}
          sortActive={resonance.sortActive}
          resultCount={resonance.tags.size}
          onToggleSort={() => ResonancePanelStore.getState().setWatchlistSortActive(!resonance.sortActive)}
        />
      )}
      {controller.flatItems.length === 0 ? (
        <NoRows controller={controller} onAdd={openStockPicker} />
      ) : isPhone ? (
        <PhoneWatchlist key={activeGroup} {...list} onOpenGroups={(stock) => setDialog({ kind: 'groups', stock })} />
      ) : (
        <WatchlistList key={activeGroup} {...list} />
      )}
      <WatchlistRowMenus controller={controller} />
      <WatchlistGroupSheet
        stock={dialog?.kind === 'groups' ? dialog.stock : null}
        open={dialog?.kind === 'groups'}
        onClose={() => setDialog(null)}
      />
      {dialog?.kind === 'name' && (
        <GroupNameDialog group={dialog.group} groups={groups} onClose={() => setDialog(null)} />
      )}
      {dialog?.kind === 'import' && (
        <LateBoundary screen={WatchlistImportDialog} onEscape={() => setDialog(null)}>
          <WatchlistImportDialog onImport={importWatchlistStocks} onClose={() => setDialog(null)} />
        </LateBoundary>
      )}
    </div>
  )
}

/** The stored tab may be one that this page doesn't have. */
function isHoldingsTab(activeGroup: string): boolean {
  // Both conditions must hold. If the stored tab is the holdings but the page lacks that part, the
  // result is false, so the controller stays enabled and the ordinary list shows.
  return activeGroup === HOLDINGS_TAB && hasPagePart('holdings')
}

/** Adds the chart's instrument with one press, while the list lacks it. */
function WatchCurrentButton({ watchlist, stock }: { watchlist: readonly StockInfo[]; stock: StockInfo | null }) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // The test covers the whole watchlist, not the group on show, so a stock that is watched in
  // another group gets no button here either. Once an addition reaches the watchlist prop, the
  // button removes itself. The hooks above must run before this return.
  if (!stock || watchlistHasCode(watchlist, watchlistEntryKey(stock))) return null
  const label = t('rightPanel.watchlist.addCurrent', { name: nameOf(stock) })
  return (
    <IconButton
      size="sm"
      icon={<Icon icon={Star} />}
      aria-label={label}
      title={label}
      data-guide-target="watch-current-btn"
      onClick={() => addToActiveGroup(stock)}
    />
  )
}

/** The first line is always there, so that the list stays in place when the quotes arrive. */
function StatusLines({ controller }: { controller: WatchlistController }) {
  const { t } = useI18n()
  // A breadth summary takes precedence over the message about failed prices, which shows only when
  // there is no summary to display. The note about last closes can stand beside either of them. An
  // error in loading the watchlist has its own line, whether or not the user is signed in.
  const { isSignedIn, breadthSummary, breadthFilter, watchlistError } = controller
  return (
    <>
      {isSignedIn ? (
        <div className="watchlist__line--breadth">
          {breadthSummary ? (
            <WatchlistBreadthBar
              summary={breadthSummary}
              filter={breadthFilter}
              onFilterClick={controller.toggleBreadthFilter}
            />
          ) : (
            controller.quotesFailed && <span>{t('rightPanel.watchlist.pricesFailed')}</span>
          )}
          {controller.hasHistoryFallbackQuotes && (
            <span title={t('rightPanel.watchlist.someLastCloses')}>{t('rightPanel.watchlist.someLastCloses')}</span>
          )}
        </div>
      ) : (
        <StatusLine
          action={
            hasPagePart('account-dialog') && { label: t('rightPanel.watchlist.signIn'), onClick: () => requestLogin() }
          }
        >
          {t('rightPanel.watchlist.signInForPrices')}
        </StatusLine>
      )}
      {watchlistError && (
        <StatusLine
          isFailure
          action={{ label: t('common.retry'), onClick: () => void controller.retryLoadWatchlist() }}
        >
          {watchlistError}
        </StatusLine>
      )}
    </>
  )
}

/**
 * Stands in for the list when flatItems is empty. The order of the checks matters: loading comes
 * first, or a list still on its way would be announced as empty.
 */
function NoRows({ controller, onAdd }: { controller: WatchlistController; onAdd: () => void }) {
  const { t } = useI18n()
  const { breadthFilter, filteredWatchlist, watchlistLoading, activeGroup } = controller
  if (watchlistLoading) return <SkeletonRows />
  // Stocks in filteredWatchlist but no rows mean that the breadth filter hid them. With five
  // stocks that all fall and the filter on 'up', the message is that none rise, and the action
  // passes the same side again to switch the filter off.
  if (breadthFilter && filteredWatchlist.length > 0) {
    return (
      <EmptyState
        icon={<Icon icon={ListFilter} size="lg" />}
        title={t(breadthFilter === 'up' ? 'rightPanel.groups.noneRising' : 'rightPanel.groups.noneFalling')}
        action={{ label: t('rightPanel.groups.showAll'), onClick: () => controller.toggleBreadthFilter(breadthFilter) }}
      />
    )
  }
  // Also reached with a breadth filter on when the group has no stocks, since showing all would
  // bring nothing back. Adding a stock is then the useful action.
  return (
    <EmptyState
      icon={<Icon icon={Star} size="lg" />}
      title={t(activeGroup === ALL_GROUPS ? 'rightPanel.watchlist.empty' : 'rightPanel.groups.empty')}
      description={t('rightPanel.watchlist.emptyHint')}
      action={{ label: t('rightPanel.watchlist.add'), onClick: onAdd }}
    />
  )
}
