// The phone's addresses: which page each shows, where those without a page lead, and the page that comes first.
import { createContext } from 'react'
import { hasShellPageBefore, openShellPath } from '#app/platform/back/useOverlayBackClose.ts'
import { mobileTabForPath, type MobileTab } from '#app/platform/phone/mobileTabs.ts'
import { readSymbolFromUrl } from '#packages/core/instruments/symbolInUrl.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import type { Screen } from '#workbench/places/lazyScreen.tsx'
import { useMobileShellStore } from './useMobileShellStore.ts'
import type { PaneRow, PhoneScreenProps, PhoneScreenRow } from '#workbench/places/rows.ts'

const LAST_TAB_KEY = 'mobile-last-tab'
/** The page's own address, and the one under which it is installed. */
const START_PATHS = ['/', '/app', '/app/']
export const CHART_PATH = '/chart'
/** The chart with the market view over it. */
export const MARKET_PATH = '/market'
/** Where a phone says that the review needs a larger screen. */
export const REVIEW_PATH = '/review'
const FALLBACK_PATH = '/watchlist'

/** The panes of the right panel whose pages have no button in the tab bar. */
export const PanePagesContext = createContext<readonly PaneRow[]>([])

/** The panes that have no page in the table. The market's opens as a sheet over the chart. */
export function panePagesOf(screens: readonly PhoneScreenRow[], panes: readonly PaneRow[]): PaneRow[] {
  return panes.filter(({ id, isPassing }) => !isPassing && id !== 'market' && !screens.some(({ pane }) => pane === id))
}

export function pageOfPane({ id, pane, staysMounted }: PaneRow): PhoneScreenRow {
  // A pane takes no props, and so ignores those of a page.
  return { path: `/${id}`, screen: pane as Screen<PhoneScreenProps>, staysMounted, pane: id }
}

/** Where an address leads that has no page. */
export function redirectOf(path: string, search = ''): string {
  if (path === MARKET_PATH) return CHART_PATH
  if (path === '/review/flow') return REVIEW_PATH
  if (!START_PATHS.includes(path)) return FALLBACK_PATH
  return readSymbolFromUrl({ search }) ? CHART_PATH : `/${readLastTab() ?? 'chart'}`
}

export function tabOf({ path, tab }: PhoneScreenRow): MobileTab | undefined {
  return tab ?? mobileTabForPath(path)
}

export function rememberTab(tab: MobileTab): void {
  if (readLastTab() !== tab) writeStoredJson(LAST_TAB_KEY, tab)
}

export function openMarketView(): void {
  openMarketSheet()
  openPage(CHART_PATH)
}

/** The market view with the section of its full data that the user was led to. */
export function openMarketData(): void {
  openMarketView()
  useMobileShellStore.setState({ isMarketFull: true })
}

/** Shows the sheet as soon as the chart's page does. */
export function openMarketSheet(): void {
  recordFirstRunAction('view-market')
  useMobileShellStore.getState().setOpenSheet('market')
}

/** A page that is on the screen already gets no second entry in the history. */
export function openPage(path: string): void {
  if (path !== CHART_PATH) useMobileShellStore.getState().setOpenSheet(null)
  if (location.pathname === path) return
  openShellPath(path)
}

/** Returns to the page before. A page that was opened by its address has none, and leads to the chart. */
export function goBack(): void {
  if (hasShellPageBefore()) history.back()
  else openShellPath(CHART_PATH, { replace: true })
}

function readLastTab(): MobileTab | undefined {
  const stored = String(readStoredJson(LAST_TAB_KEY))
  const isTab = `/${stored}` === MARKET_PATH || mobileTabForPath(`/${stored}`) === stored
  return isTab ? (stored as MobileTab) : undefined
}
