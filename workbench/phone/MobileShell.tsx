import { memo, useCallback, useEffect, useMemo, useState } from 'react'
import { usePathname } from 'wouter/use-browser-location'
import { getAgentRequest, subscribeAgentRequest } from '#agent/asking/entry/agentRequests.ts'
import { MobileDockSlotContext } from '#app/kit/interaction/MobileDockSlotContext.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { keepTouches } from '#app/kit/touch/keepTouches.ts'
import { openShellPath, startShellHistory } from '#app/platform/back/useOverlayBackClose.ts'
import { focusKeyboardProxy } from '#app/platform/phone/focusKeyboardProxy.ts'
import { registerMobileShellNavigator } from '#app/platform/phone/mobileShellNavigator.ts'
import { normalizeMobileTab, type MobileTab } from '#app/platform/phone/mobileTabs.ts'
import { PageBackContext, PageShownContext } from '#app/platform/phone/pageContexts.ts'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import { LandscapeLayerContext } from '#app/platform/rotation/rotatedLayer.tsx'
import { whenIdle } from '#app/platform/whenIdle.ts'
import { useIsPastFirstBars } from '#chart/host/firstBars.ts'
import { PwaInstallBar } from '#features/install/PwaInstallBar.tsx'
import { NetworkBanner } from '#features/network-banner/NetworkBanner.tsx'
import { BOARDS_CATEGORY } from '#features/picker/categories/categoryRules.ts'
import { isNativeShell } from '#services/config/shell.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { reloadAppStoreKeys } from '#state/workspace/load/mergeAppStoreFromCloud.ts'
import { excludeFromPersistence } from '#state/workspace/persistAppStoreKey.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import { PHONE_SCREENS } from '#workbench/places/phoneScreens.ts'
import { PLACES } from '#workbench/places/places.ts'
import type { PaneRow, PhoneScreenRow } from '#workbench/places/rows.ts'
import { FrameContext, useShownRows } from '#workbench/places/useShownRows.ts'
import { isPaneRow } from '#workbench/right-panel/rightPanelCommands.ts'
import { Duties } from '#workbench/shell/Duties.tsx'
import { GlobalModals } from '#workbench/shell/GlobalModals.tsx'
import { useEdgeSwipe } from './edgeSwipe.ts'
import { useIndicatorPage } from './indicatorPage.ts'
import { MobileTabBar, useMobileTabs, type MobileTabRow } from './MobileTabBar.tsx'
import { offerPagesToAgent, phoneActionsOf } from './phoneActions.ts'
import {
  CHART_PATH,
  goBack,
  MARKET_PATH,
  openMarketSheet,
  openPage,
  pageOfPane,
  panePagesOf,
  PanePagesContext,
  redirectOf,
  rememberTab,
  tabOf,
} from './phoneRoutes.ts'
import { useLandscape } from './useLandscape.tsx'
import { useMobileShellStore } from './useMobileShellStore.ts'
import '#workbench/shell/MainLayout.css'
import './MobileShell.css'

const REMEMBER_DELAY_MS = 200

/**
 * The phone's surface: pages with addresses of their own, above a bar of tabs. It names no feature, and shows what the
 * tables of `places/` hold.
 */
export function MobileShell() {
  return (
    <FrameContext value="phone">
      <Shell />
      <GlobalModals rows={PLACES.modals} />
    </FrameContext>
  )
}

function Shell() {
  const screens = useShownRows(PHONE_SCREENS)
  const rail = useShownRows(PLACES.rail)
  const panePages = useMemo(() => panePagesOf(screens, rail.filter(isPaneRow)), [screens, rail])
  const pages = useMemo(() => [...screens, ...panePages.map(pageOfPane)], [screens, panePages])
  const { tabs } = useMobileTabs()
  const untabbedPanes = useMemo(() => {
    const isUntabbed = ({ id }: PaneRow) =>
      screens.some((row) => row.pane === id && !tabs.some(({ key }) => key === litTabOf(row)))
    return [...rail.filter(isPaneRow).filter(isUntabbed), ...panePages]
  }, [screens, rail, panePages, tabs])
  const actions = useMemo(() => phoneActionsOf(PLACES.actions, pages, rail), [pages, rail])

  const path = usePathname()
  const page = pages.find((row) => row.path === path)
  useEffect(startShellHistory, [])
  useEffect(keepTouches, [])
  useEffect(() => {
    if (path === MARKET_PATH) openMarketSheet()
    if (!page) openShellPath(redirectOf(path, location.search), { replace: true })
  }, [page, path])
  useEffect(showMainChart, [])
  useEffect(() => offerPagesToAgent(pages, rail), [pages, rail])
  useEffect(followAgentRequests, [])
  useEffect(followNavigator, [])
  useTabPreload(screens, tabs)
  useIndicatorPage(path)
  useEffect(raiseKeyboardForPicker, [])

  const { attributes, turnedLayer, setLayer } = useLandscape(path === CHART_PATH)
  const [dock, setDock] = useState<HTMLElement | null>(null)
  const hasDock = path === CHART_PATH && !turnedLayer
  return (
    <LandscapeLayerContext value={turnedLayer}>
      <div className="workbench phone-shell" data-narrow {...attributes}>
        <NetworkBanner compactWs suppressWs={path === CHART_PATH} />
        <PanePagesContext value={untabbedPanes}>
          <MobileDockSlotContext value={hasDock ? dock : null}>
            <Pages pages={pages} page={page} tabs={tabs} />
          </MobileDockSlotContext>
        </PanePagesContext>
        {!isNativeShell() && <PwaInstallBar />}
        <div className="phone-foot">
          <Tabs page={page} />
          <div ref={setDock} className="phone-dock" />
        </div>
        <Duties actions={actions} duties={PLACES.duties} />
        <div ref={setLayer} className="phone-turned-layer" />
      </div>
    </LandscapeLayerContext>
  )
}

interface PagesProps {
  pages: readonly PhoneScreenRow[]
  page: PhoneScreenRow | undefined
  tabs: readonly MobileTabRow[]
}

/** The page that shows, and those that live on behind it. */
function Pages({ pages, page, tabs }: PagesProps) {
  const [kept, setKept] = useState<readonly string[]>([])
  const keep = useCallback((path: string) => setKept((paths) => (paths.includes(path) ? paths : [...paths, path])), [])
  if (page?.staysMounted && !kept.includes(page.path)) keep(page.path)
  // Agent and lessons act on the chart from their own pages, so it is created behind the first one.
  const keepChart = useCallback(() => keep(CHART_PATH), [keep])
  // The page that was left goes when there is time for it, so that the new one is painted first.
  const [leaving, setLeaving] = useState(page)
  useEffect(() => whenIdle(() => setLeaving(page)), [page])
  return (
    <div className="phone-pages">
      {pages
        .filter((row) => row === page || row === leaving || kept.includes(row.path))
        .map((row) => (
          <Page key={row.path} row={row} isTab={hasTab(tabs, row.path)} isShown={row === page} onStand={keepChart} />
        ))}
    </div>
  )
}

interface PageProps {
  row: PhoneScreenRow
  isTab: boolean
  isShown: boolean
  /** Called once the page has loaded. */
  onStand: () => void
}

const Page = memo(function Page({ row, isTab, isShown, onStand }: PageProps) {
  // The same element in each render, so that a page which comes back renders only what asks whether it is shown.
  const content = useMemo(
    () => (
      <LateBoundary screen={row.screen} fallback={<SkeletonRows />}>
        <row.screen.Component onBack={goBack} openChart={openChart} />
        <Standing onStand={onStand} />
      </LateBoundary>
    ),
    [row, onStand],
  )
  return (
    <PageShownContext value={isShown}>
      <PageBackContext value={isTab ? null : goBack}>
        <section
          className="phone-page"
          data-page={row.path}
          data-active={isShown}
          data-leaving={(!isShown && !row.staysMounted) || undefined}
          inert={!isShown}
        >
          <PaneErrorBoundary pane={row.path} isShown={isShown}>
            {content}
          </PaneErrorBoundary>
        </section>
      </PageBackContext>
    </PageShownContext>
  )
})

const openChart = () => openPage(CHART_PATH)

/** The lessons, for example, belong to "Me". */
function litTabOf(row: PhoneScreenRow): MobileTab | undefined {
  const tab = tabOf(row)
  return tab && normalizeMobileTab(tab)
}

function hasTab(tabs: readonly MobileTabRow[], pagePath: string): boolean {
  return tabs.some(({ path }) => path === pagePath)
}

/** A tab that was never opened has to work without a network too, so its code is fetched once the chart stands. */
function useTabPreload(screens: readonly PhoneScreenRow[], tabs: readonly MobileTabRow[]): void {
  const mayLoad = useIsPastFirstBars()
  useEffect(() => {
    if (!mayLoad) return undefined
    return whenIdle(() => {
      for (const { screen, path } of screens) if (hasTab(tabs, path)) screen.preload()
    })
  }, [mayLoad, screens, tabs])
}

/** Its effect runs when the page around it has loaded. */
function Standing({ onStand }: { onStand: () => void }) {
  // oxlint-disable-next-line react/exhaustive-deps -- once for each page
  useEffect(onStand, [])
  return null
}

function Tabs({ page }: { page: PhoneScreenRow | undefined }) {
  const screens = useShownRows(PHONE_SCREENS)
  const { tabs: allTabs, areSheetTabs } = useMobileTabs()
  const tabs = allTabs.filter(({ path }) => path === MARKET_PATH || screens.some((row) => row.path === path))
  const ownTab = page && tabOf(page)
  const litTab = page && litTabOf(page)
  const index = tabs.findIndex(({ key }) => key === ownTab)
  const openSheet = useMobileShellStore((state) => state.openSheet)
  const lastTab = (areSheetTabs && page?.path === CHART_PATH && openSheet) || litTab
  useEffect(() => (lastTab ? rememberSoon(lastTab) : undefined), [lastTab])

  function press(tab: (typeof tabs)[number] | undefined): void {
    if (!tab || (tab.key === ownTab && !areSheetTabs)) return
    triggerHaptic('tap')
    if (areSheetTabs) useMobileShellStore.getState().setOpenSheet(null)
    openPage(tab.path)
  }
  // The chart has horizontal gestures of its own.
  useEdgeSwipe((step) => press(tabs[index + step]), index >= 0 && page?.path !== CHART_PATH && !areSheetTabs)
  return <MobileTabBar tabs={tabs} litTab={litTab} onPress={press} />
}

/** The storage is slow enough to hold up the tab's first frame. */
function rememberSoon(tab: MobileTab): Release {
  const remember = () => rememberTab(tab)
  const timer = setTimeout(remember, REMEMBER_DELAY_MS)
  return releaseAll(() => clearTimeout(timer), listen(window, 'pagehide', remember))
}

/** This layout has the main chart alone. The one that the user has chosen returns when the window becomes wide. */
function showMainChart(): Release {
  const { setActiveChartIndex } = useAppStore.getState()
  const releases = [
    excludeFromPersistence('activeChartIndex'),
    useAppStore.subscribe(({ isStoreLoaded }, before) => {
      if (isStoreLoaded && !before.isStoreLoaded) setActiveChartIndex(0)
    }),
    () => void reloadAppStoreKeys(['activeChartIndex']),
  ]
  setActiveChartIndex(0)
  return releaseAll(...releases)
}

/** Shows the agent once for each request. One that stays waiting does not hold the user there. */
function followAgentRequests() {
  let handled: unknown = null
  const follow = () => {
    const request = getAgentRequest()
    if (request && request !== handled) openPage('/ai')
    handled = request
  }
  follow()
  return subscribeAgentRequest(follow)
}

/** The picker begins with a search, except on its page of boards. */
function raiseKeyboardForPicker() {
  return useAppStore.subscribe(({ stockPickerOpen, stockPickerTab }, before) => {
    if (stockPickerOpen && !before.stockPickerOpen && stockPickerTab !== BOARDS_CATEGORY) focusKeyboardProxy()
  })
}

function followNavigator() {
  const { setOpenSheet } = useMobileShellStore.getState()
  return registerMobileShellNavigator(
    ({ path, sheet }) => {
      setOpenSheet(sheet)
      openPage(path)
    },
    () => ({ path: location.pathname, sheet: useMobileShellStore.getState().openSheet }),
  )
}
