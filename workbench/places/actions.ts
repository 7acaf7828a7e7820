/*
 * Holds the table of the workbench's actions, whose rows tie a command to a page event, a
 * shortcut, a deep link target or a mix of these. Rows for a pane of the right panel emit
 * 'switch-right-panel-tab' and leave the opening to whoever listens, which lets the phone's shell
 * answer with a page or a sheet. Other rows call a feature's opener or act on the app store.
 * phoneActionsOf matches rows by their event, so an event renamed here has to be renamed there
 * too.
 */
import { openChartAgent } from '#agent/asking/entry/agentRequests.ts'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { openTeachVideos } from '#features/education/videos/teachVideoScreen.ts'
import { openIndicatorPicker } from '#features/indicators/indicatorScreens.ts'
import { openShortcuts } from '#features/shortcuts/shortcutHelpStore.ts'
import { requestLobbyExpand } from '#features/training/start/lobbyExpand.ts'
import { startChartDrill } from '#features/training/trainingScreens.ts'
import { watchCurrentInstrument } from '#features/watchlist/addToWatchlist.ts'
import { openNeighborLater } from '#features/watchlist/openNeighborLater.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { openScriptGallery } from '#scripts/gallery/galleryStore.ts'
import { openRankLater, openStudioAndRank } from '#scripts/scans/openRankLater.ts'
import { loadStrategyLater, openStudioLater, toggleStudioLater } from '#scripts/studio/studioDock.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { rightPanelSectionStore } from '#state/workspace/ui/rightPanelSectionStore.ts'
import { requestStockPicker } from '#workbench/grid/requestStockPicker.ts'
import { toggleFullscreen } from '#workbench/toolbar/fullscreen.ts'
import { handleReplayRequest } from '#workbench/toolbar/replayCommands.ts'
import { cycleTimeframe, toggleIntraday } from '#workbench/toolbar/timeframes/timeframeCommands.ts'
import type { ActionRow } from './rows.ts'

/**
 * Merged into the event bus's own interface, so that these names are known to its types. An event
 * of type undefined carries no payload.
 */
declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'shortcut-help:open': undefined
    'open-replay': undefined
    'open-stock-picker': undefined
    'add-watchlist': undefined
    'view-market': undefined
    'open-orderflow-panel': undefined
    'view-dragon-list': undefined
    'open-education': undefined
    'toggle-ai-panel': undefined
  }
}

/**
 * The code alone doesn't identify the index, because a share in Shenzhen has 000001 too. Market
 * and type have to go with it.
 */
const SHANGHAI_INDEX: StockInfo = { code: '000001', name: '上证指数', market: 'SH', type: 'index' }
const SHENZHEN_INDEX: StockInfo = { code: '399001', name: '深证成指', market: 'SZ', type: 'index' }

/** What other screens, links and keys can ask of the workbench. */
export const ACTIONS: readonly ActionRow[] = [
  { event: 'open-stock-picker', run: () => useAppStore.getState().openStockPicker('select') },
  {
    event: 'add-watchlist',
    shortcutId: 'OPEN_WATCHLIST_F6',
    // Where phoneActionsOf is given this row, it lays its own over it: the shortcut stays, and
    // only `run` is replaced.
    run: () => eventBus.emit('switch-right-panel-tab', { tab: 'watchlist' }),
  },
  {
    event: 'view-market',
    shortcutId: 'OPEN_FUNDAMENTALS_F10',
    run: openCompanyData,
  },
  {
    event: 'open-orderflow-panel',
    shortcutId: 'OPEN_ORDERFLOW_F9',
    run: openOrderFlow,
  },
  {
    event: 'open-education',
    // The phone has no row of its own for this event, so this `run` stays in use there, and the
    // emitted tab is what leads to a page.
    run: () => eventBus.emit('switch-right-panel-tab', { tab: 'education' }),
  },
  { event: 'open-teach-video-modal', run: openTeachVideos },
  { event: 'view-dragon-list', run: () => eventBus.emit('switch-right-panel-tab', { tab: 'dragon' }) },
  { shortcutId: 'WATCHLIST_ADD_CURRENT', run: watchCurrentInstrument },
  { shortcutId: 'WATCHLIST_PREV', run: () => openNeighborLater('ArrowUp') },
  { shortcutId: 'WATCHLIST_NEXT', run: () => openNeighborLater('ArrowDown') },
  {
    event: 'open-alert-create',
    deepLinkTarget: 'alerts',
    run: () => eventBus.emit('switch-right-panel-tab', { tab: 'alerts' }),
  },
  {
    event: 'open-ai-panel',
    deepLinkTarget: 'agent',
    run: () => eventBus.emit('switch-right-panel-tab', { tab: 'agent' }),
  },
  {
    event: 'toggle-ai-panel',
    shortcutId: 'TOGGLE_AI_PANEL',
    // The flag sets this row apart from 'open-ai-panel', which asks for the same tab without it.
    // The phone's handler reads the tab alone, so the flag changes nothing there.
    run: () => eventBus.emit('switch-right-panel-tab', { tab: 'agent', toggles: true }),
  },
  { shortcutId: 'TRIGGER_AI_ANALYSIS', run: () => openChartAgent({ kind: 'one-click' }) },
  {
    event: 'open-review-workspace',
    shortcutId: 'RIGHT_PANEL_REVIEW',
    run: () => eventBus.emit('switch-right-panel-tab', { tab: 'review' }),
  },
  { event: 'shortcut-help:open', shortcutId: 'SHOW_SHORTCUTS', run: openShortcuts },
  { shortcutId: 'QUICK_SH_INDEX', run: () => void selectChartSymbol(SHANGHAI_INDEX) },
  { shortcutId: 'QUICK_SZ_INDEX', run: () => void selectChartSymbol(SHENZHEN_INDEX) },
  { shortcutId: 'OPEN_STOCK_PICKER_F7', run: () => requestStockPicker() },
  { shortcutId: 'OPEN_INDICATOR_PICKER', run: openIndicatorPicker },
  { shortcutId: 'OPEN_INDICATOR_PICKER_ALT', run: openIndicatorPicker },
  { shortcutId: 'CYCLE_TIMEFRAME_F8', run: cycleTimeframe },
  { shortcutId: 'TOGGLE_INTRADAY_CANDLE', run: toggleIntraday },
  { event: 'open-script-editor', deepLinkTarget: 'strategy-editor', run: openStudioLater },
  { event: 'toggle-script-editor', shortcutId: 'TOGGLE_EDITOR', run: toggleStudioLater },
  { event: 'backtest:load-strategy', run: loadStrategyLater },
  { event: 'open-reverse-scan', run: openStudioAndRank },
  { event: 'script-editor:open-reverse', run: openRankLater },
  { shortcutId: 'RUN_SCRIPT', run: () => eventBus.emit('script:run') },
  { shortcutId: 'SAVE_SCRIPT', run: () => eventBus.emit('script:save') },
  { event: 'open-script-gallery', run: openScriptGallery },
  { event: 'open-replay', run: () => handleReplayRequest() },
  { event: 'open-training', run: () => handleReplayRequest(true) },
  { deepLinkTarget: 'training-question', run: () => handleReplayRequest(true) && startChartDrill() },
  { deepLinkTarget: 'training-official', run: openTrainingAtOfficial },
  { shortcutId: 'CHART_TYPE_CANDLE', run: () => useAppStore.getState().updateChartSettings({ chartType: 'candle' }) },
  { shortcutId: 'TOGGLE_FULLSCREEN', run: () => void toggleFullscreen() },
]

/** The order book lies in the same pane, and has a key of its own. */
function openCompanyData(): void {
  // Read at the moment of the call, so that it is the section the user left last.
  const { sections, setSection } = rightPanelSectionStore.getState()
  // Only the order book gives way: 'orderflow' becomes 'overview', while 'holders' or a section
  // that was never set stays as it is.
  if (sections['market'] === 'orderflow') setSection('market', 'overview')
  // Emitted after the section is settled, so that whoever opens the pane finds the right one in
  // the store.
  eventBus.emit('switch-right-panel-tab', { tab: 'market' })
}

/** The market's pane shows its first section for an index, since nobody trades an index itself. */
function openOrderFlow(): void {
  // Names a section of the market's pane, where openCompanyData sends the pane's own name. The
  // pane is asked for in every case, and the notice below comes on top of it.
  eventBus.emit('switch-right-panel-tab', { tab: 'orderflow' })
  // One snapshot serves both the instrument and the replay check, so the two can't come from
  // different states.
  const workspace = useAppStore.getState()
  // Without a current instrument the type check below fails, and no notice is shown.
  const stock = selectCurrentStock(workspace)
  // A replay says nothing of its instrument.
  if (stock?.type === 'index' && !isReplayed(workspace, stock)) notify.info(t('sweepUi.marketTab.noIndexFlow'))
}

/**
 * Ignores the result of handleReplayRequest, unlike the row for 'training-question', since no
 * later step depends on it.
 */
function openTrainingAtOfficial(): void {
  // Comes before the call that asks for the training, so that the request is already made by then.
  requestLobbyExpand()
  handleReplayRequest(true)
}
