// Everything that is started once for each page, before the first render. A part that needs starting adds its row.
import { beginWithFirstTexts, loadTexts, localeStore, startLocaleCatalogLoad, t } from '#app/i18n/i18n.ts'
import { LOCALE_PREFERENCE_KEY } from '#app/i18n/localePreference.ts'
import { keepKeyboardPlace } from '#app/kit/focus/keepKeyboardPlace.ts'
import { copyTablesWithTabs } from '#app/kit/interaction/copyTablesWithTabs.ts'
import { keepDoubleClicks } from '#app/kit/interaction/keepDoubleClicks.ts'
import { loadUiFont } from '#app/kit/theme/loadUiFont.ts'
import { injectWebApiBridge } from '#app/platform/bridge/WebApiBridge.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { chartOnlyQuery } from '#app/platform/chartOnlyQuery.ts'
import { importUntilLoaded } from '#app/platform/importWithRecovery.ts'
import { installDomMutationGuard } from '#app/platform/installDomMutationGuard.ts'
import { watchInstallPrompt } from '#app/platform/pwaInstall.ts'
import { installRoundRectGuard } from '#chart/engine/frames/installRoundRectGuard.ts'
import { subscribeWechatDesktopHandoff } from '#features/account/wechat/wechatSteps.ts'
import { startAnalysisScreens } from '#features/analyses/analysisScreens.ts'
import { startIndicatorScreens } from '#features/indicators/indicatorScreens.ts'
import { startGuestRoundsHandOver } from '#features/training/archive/guestRounds.ts'
import { provideCatalogNames } from '#market-data/instruments/instrumentNames.ts'
import { prefetchInstrumentLookups, retryFailedPrefetches } from '#market-data/instruments/resolveInstrumentIdsBatch.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { queryReferenceDataset, referenceMetaOf } from '#market-data/reference/referenceClient.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { provideFinancialReaders } from '#scripts/run/requests/loadPineFinancialData.ts'
import { readScriptShareLink } from '#scripts/gallery/scriptShareLanding.ts'
import { captureLandingAttribution } from '#services/attribution/installAttribution.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { startSession } from '#services/auth/startSession.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { startFeatureUsageFlusher } from '#services/reporting/featureUsage.ts'
import { sessionWorkspace } from '#state/lifecycle/sessionWorkspace.ts'
import { loadDrawingsAfter } from '#state/lifecycle/userStoreLifecycle.ts'
import { startWorkspace } from '#state/lifecycle/startWorkspace.ts'
import { startNotices } from '#state/notices/startNotices.ts'
import { afterFirstBars, beginWaitForFirstBars } from '#chart/host/firstBars.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { CrossWindowChartSync } from '#chart/host/linking/CrossWindowChartSync.ts'
import { focusActiveChart } from '#chart/host/useChartStop.ts'
import { getStartupMarks } from './boot/startupMarks.ts'
import { startChartLayers } from './chartLayers.ts'
import { watchConnectionLimit } from './dialogs/connectionLimit.ts'
import { startErrorReporting } from './duties/errorReporting.ts'
import { followPageTheme, syncThemeBetweenWindows } from './duties/pageTheme.ts'
import { startReviewSync } from './duties/reviewSync.ts'
import { startScriptLibraryLater } from './duties/scriptLibrary.ts'
import { startUpdatesLater } from './duties/updates.tsx'
import { fetchPublicConfiguration } from '#services/config/ApiConfig.ts'
import { fetchDataReadiness } from '#services/data/requestMarketData.ts'
import { watchReachability } from '#services/http/reachability.ts'
import { guardUnsavedWork } from './duties/unsavedWork.ts'
import { startWorkspaceUpkeep } from './duties/workspaceUpkeep.ts'

/** What talks to the operations service on the user's behalf is no business of a detached chart window. */
const inMainWindow = (start: () => unknown) => () => isDetachedChartWindow() || start()

/** In order. None of them is ever released: they end with the page. */
const STARTS: (() => unknown)[] = [
  getStartupMarks,
  injectWebApiBridge,
  startErrorReporting,
  installDomMutationGuard,
  installRoundRectGuard,

  // The recovery screen needs colours and texts too.
  followPageTheme,
  syncThemeBetweenWindows,
  loadUiFont,
  beginWithFirstTexts,
  startLocaleCatalogLoad,
  () => listen(window, 'languagechange', () => void localeStore.getState().refreshSystemLocale()),
  followLanguageOfOtherWindows,
  labelDocument,
  () => keepKeyboardPlace(focusActiveChart),
  keepDoubleClicks,
  copyTablesWithTabs,

  // The notices must hear the workspace's load, and the workspace must be there when the session enters it.
  startNotices,
  () => loadDrawingsAfter(afterFirstBars),
  startWorkspace,
  () => startSession({ ...sessionWorkspace, stopRealtimePolling: () => eventBus.emit('realtime:stop') }),

  // These read the address, from which the session has by now removed a hand-off token.
  inMainWindow(captureLandingAttribution),
  inMainWindow(watchInstallPrompt),
  inMainWindow(readScriptShareLink),

  beginWaitForFirstBars,
  () => afterFirstBars().then(() => importUntilLoaded(() => loadTexts('view'))),
  startChartLayers,
  startScriptLibraryLater,
  startWorkspaceUpkeep,
  guardUnsavedWork,
  inMainWindow(startReviewSync),
  inMainWindow(startGuestRoundsHandOver),
  startIndicatorScreens,
  startAnalysisScreens,
  watchConnectionLimit,
  startTradingCalendars,
  startInstrumentNames,
  startFinancialReaders,
  () => new CrossWindowChartSync(chartSyncManager),
  inMainWindow(subscribeWechatDesktopHandoff),
  () => watchReachability({ data: fetchDataReadiness, operations: fetchPublicConfiguration }),
  inMainWindow(startFeatureUsageFlusher),
  inMainWindow(startUpdatesLater),
]

export function startPage(): void {
  for (const start of STARTS) start()
  getStartupMarks().markBootstrapReady()
}

function followLanguageOfOtherWindows(): Release {
  return listen(window, 'storage', ({ key }: StorageEvent) => {
    if (key === LOCALE_PREFERENCE_KEY) void localeStore.getState().followStoredPreference()
  })
}

function labelDocument(): void {
  if (chartOnlyQuery.isMarketingEmbed) document.documentElement.setAttribute('data-marketing-embed', '1')
  // Chart tabs and windows are named after their instrument.
  if (chartOnlyQuery.isChartOnly) return
  localeStore.subscribe(({ catalogVersion }, before) => {
    if (catalogVersion !== before.catalogVersion) document.title = t('chrome.productName')
  })
}

/** Only users may ask the catalogue. */
function startInstrumentNames(): Release {
  return releaseAll(
    provideCatalogNames((lookups) => {
      if (isSignedIn()) void prefetchInstrumentLookups(lookups)
    }),
    eventBus.on('operations:connected', () => void retryFailedPrefetches()),
  )
}

/** Few scripts ask for company accounts, so their readers are loaded with the first that does. */
function startFinancialReaders(): void {
  const loadFacade = async () => (await import('#market-data/facade/MarketDataFacade.ts')).MarketDataFacade
  provideFinancialReaders({
    fetchFinaIndicatorsWithFallback: async (symbol, count) =>
      (await loadFacade()).fetchFinaIndicatorsWithFallback(symbol, count),
    fetchIncomeStatementsWithFallback: async (symbol, count) =>
      (await loadFacade()).fetchIncomeStatementsWithFallback(symbol, count),
  })
}

/**
 * It waits for the first bars, which the built-in calendars serve as well: the reader of the exchanges' own would bring
 * half of the workbench's code along.
 */
async function startTradingCalendars(): Promise<void> {
  await afterFirstBars()
  const { TradingCalendarRefresh } = await importUntilLoaded(
    () => import('#market-data/calendars/TradingCalendarRefresh.ts'),
  )
  return new TradingCalendarRefresh({
    now: () => Date.now(),
    isSignedIn,
    // A stored session ends without "auth:login", but every signed-in user's stores become ready.
    onLogin: (listener) => eventBus.on('auth:user-stores-ready', listener),
    startVisibilityAwarePoll,
    fetchTradeCal: async (exchange, startDate, endDate) =>
      (await import('#market-data/reference/market-wide/marketDays.ts')).fetchTradeCal(exchange, startDate, endDate),
    fetchInfowayReference: queryReferenceDataset,
    readInfowayCoverage: referenceMetaOf,
  }).initTradingCalendarHydration()
}
