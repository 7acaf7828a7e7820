/**
 * The names under which the pages store things. The desktop host accepts no other key from a page, and the operations
 * service syncs only the keys of `SYNCABLE_STORE_KEYS`. Names are compared case-sensitively.
 */

/** Each of these holds the record of one whole page store. */
export const L2_PAGE_STORES = [
  'alert-storage',
  'settings-storage',
  'layout-storage',
  'parameter-store',
  'theme-store',
  'strategyLibrary',
  'backtestConfig',
  'explicitBacktestConfigFields',
  'scriptFolders',
  'favoriteTemplateIds',
  'chart-notes',
  'drawing-templates',
  'resonance-panel-storage',
  'divergence-panel-storage',
  'wyckoff-structure-params',
  'pattern-recognition-params',
  'dragon-watch-store',
  'onboarding-storage',
  'right-panel-section-storage',
  'community-drafts-storage',
  'indicator-templates-storage',
  'alert-channel-config-storage',
  'indicator-user-presets-v1',
  'agent-skills-storage',
] as const

/** Which charts are shown, and of what. */
const SHOWN_CHARTS = [
  'currentSymbol',
  'timeframe',
  'chartLayout',
  'activeChartIndex',
  'chartSyncEnabled',
  'chartOverrides',
  'chartBorrowedSymbols',
  'chartTimeframeOverrides',
] as const

/** Fields of the workspace store. */
export const L2_APP_STORE = [
  ...SHOWN_CHARTS,
  'chartSettings',
  'indicators',
  'chartTemplates',
  'defaultTemplateId',
  'favoriteIndicators',
  'customShortcuts',
  'customTimeframes',
  'pinnedTimeframes',
  'themeOverrides',
  'chanLunParams',
  'dowTheoryParams',
  'smcParams',
  'volumeProfileParams',
  'subPanelHeightRatios',
] as const

/** The watchlist itself has its own routes at the operations service. */
export const L2_WATCHLIST = ['watchlistGroups'] as const

export const L2_USER_TOOLS = [
  'drawing-style-defaults',
  'drawing-fib-level-defaults',
  'drawing-style-named-templates',
] as const

/** The days that a backtest computes and its report shows. */
const BACKTEST_PERIODS = [
  'backtestComputeRange',
  'backtestComputeStartDate',
  'backtestComputeEndDate',
  'backtestViewRange',
  'backtestViewStartDate',
  'backtestViewEndDate',
  'backtestRange',
  'backtestStartDate',
  'backtestEndDate',
] as const

export const L2_SCRIPT_EDITOR = [
  'currentLanguage',
  'scriptVisibilityById',
  'installedScriptIds',
  ...BACKTEST_PERIODS,
  'tradeDirection',
] as const

export const L1_UI_STATE = [
  'rightPanelActiveTab',
  'rightPanelCollapsed',
  'workspaceMode',
  'panels',
  'workspacePanelEditorHeight',
  'workspacePanelRightWidths',
  'workspacePanelLeftWatchlistWidth',
  'chartGridFractions',
  'stockPickerMode',
  'stockPickerChartIndex',
] as const

export const SYNCABLE_STORE_KEYS = [
  ...L2_PAGE_STORES,
  ...L2_APP_STORE,
  ...L2_WATCHLIST,
  ...L2_USER_TOOLS,
  ...L2_SCRIPT_EDITOR,
  ...L1_UI_STATE,
] as const

/** The service reads these for itself, as for the agent's answers. A page sends them before it asks for one. */
export const SERVICE_READ_KEYS = [
  ...L2_WATCHLIST,
  'strategyLibrary',
  'backtestConfig',
  'explicitBacktestConfigFields',
  'tradeDirection',
  ...BACKTEST_PERIODS,
  'chanLunParams',
  'customShortcuts',
  'alert-channel-config-storage',
] as const satisfies readonly (typeof SYNCABLE_STORE_KEYS)[number][]

/** What a device shows at the moment. The others take it over when their user comes back to them, not while they look. */
export const VIEW_STORE_KEYS: ReadonlySet<string> = new Set([
  ...SHOWN_CHARTS,
  'layout-storage',
  'right-panel-section-storage',
  ...L2_SCRIPT_EDITOR,
  ...L1_UI_STATE,
])

/**
 * What the charts show beside their instruments. All tabs share it, but one that is open keeps what its user has changed
 * there, and a chart window has its own.
 */
export const CHART_CONTENT_KEYS: ReadonlySet<string> = new Set([
  'indicators',
  'subPanelHeightRatios',
  'activeScriptIds',
  'scriptInputOverridesById',
  'scriptVisibilityById',
])

/** The only keys that may be deleted to make room when storage is full. */
export const REBUILDABLE_CACHE_KEYS = [
  'analysis-panel:cache-v1',
  'analysis-panel:cache-v2',
  'analysis-panel:cache-v3',
] as const

/** Settings that suit the device, whoever uses it. */
const DEVICE_STORE_KEYS = [
  'sidebarCollapsed',
  'rightPanelVisible',
  'watchlistPanelSide',
  'uiZoom',
  'extendedPinnedTimeframesEnabled',
  'stockPickerTab',
  'replaySpeed',
  'dataTimestamps',
] as const

/** These keys never leave the device. */
export const LOCAL_ONLY_STORE_KEYS = [
  ...DEVICE_STORE_KEYS,
  'watchlist',
  'watchlist-sync-meta',
  'watchlistGroupAssign',
  'watchlistAddedAt',
  'watchlistPinnedSymbols',
  'watchlistMarketSectionOrder',
  'stockList',
  'stockListUpdatedAt',
  'themeTemplates',
  'drawingsMap-local-cache',
  'drawing-storage',
  'scripts',
  'editorDraft',
  'activeScriptIds',
  'scriptInputOverridesById',
  'deletedScriptCloudIds',
  'showScriptSignalShapes',
  'chart-agent-notes',
  'alerts',
  'operations_access_token',
  'operations_refresh_token',
  'dataSource',
  'credentials',
  'remembered_account_v1',
  'backtest-import-storage',
  'review-workspace-storage',
  'agent-action-journal',
  'agent-settled-actions',
  'agent-screen-results',
  ...REBUILDABLE_CACHE_KEYS,
  'aiPredictions',
  'rankScan.singleResult.v1',
  'rankScan.crossResult.v1',
  '_schemaVersion',
  '_catalog_backup',
  '_catalog_migrated',
  '_catalog_migration_meta',
  '__migrated__',
] as const

/**
 * Small habits on this device, which a guest takes along when signing in for the first time. Each is the beginning of
 * the names under which `writeStoredJson` keeps them.
 */
export const HABIT_KEYS = {
  sidePanelWidth: 'side-panel-width',
  foldedMarkets: 'watchlistCollapsedSections',
  drawingTexts: 'drawing-recent-texts',
  comparisons: 'chart-comparisons',
  pickerHistory: 'pickerHistory:',
} as const

/** The desktop host writes these itself. */
export const MAIN_PROCESS_STORE_KEYS = ['windowState'] as const

/** Retired keys stay on the lists so that their leftovers can be read once and deleted. */
export const LEGACY_STORE_KEYS = [
  'theme',
  'watchlist-v2',
  'drawings',
  'drawingsMap',
  'layouts',
  'template-storage',
  'llmApiKey',
  'llmBaseUrl',
  'llmModel',
  'tushareToken',
  'cloud_api_token',
  'analysisPanelVisible',
  'workspacePanelAnalysisWidth',
  'workspacePanelAiWidth',
  'strategy-assistant-storage',
  'aiAnalysisCalibration',
  'zoomPercent',
  'compareSymbols',
  'rememberedCredentials',
] as const

export const ALLOWED_STORE_KEYS: ReadonlySet<string> = new Set([
  ...SYNCABLE_STORE_KEYS,
  ...LOCAL_ONLY_STORE_KEYS,
  ...MAIN_PROCESS_STORE_KEYS,
  ...LEGACY_STORE_KEYS,
])

const SYNCED_KEYS: ReadonlySet<string> = new Set(SYNCABLE_STORE_KEYS)
const TAB_KEYS: ReadonlySet<string> = new Set([
  ...SHOWN_CHARTS,
  'rightPanelActiveTab',
  ...BACKTEST_PERIODS,
  'editorDraft',
  HABIT_KEYS.comparisons,
])
const DEVICE_KEYS: ReadonlySet<string> = new Set(DEVICE_STORE_KEYS)

/**
 * Whose a stored value is. The account's is the same in all tabs, and mostly on all devices. The device's stays when
 * its user signs in or out. The tab's is what that tab shows, and where a new tab begins.
 */
export function ownerOf(key: string): 'account' | 'device' | 'tab' {
  if (TAB_KEYS.has(key)) return 'tab'
  return DEVICE_KEYS.has(key) ? 'device' : 'account'
}

export function isSyncedKey(key: string): boolean {
  return SYNCED_KEYS.has(key)
}

/** Accepts a listed key, bare or behind one scope such as a user's namespace. The first colon ends the scope. */
export function isAllowedKey(key: string): boolean {
  const colon = key.indexOf(':')
  return ALLOWED_STORE_KEYS.has(key) || (colon > 0 && ALLOWED_STORE_KEYS.has(key.slice(colon + 1)))
}
