// What of the workbench a page with a single chart has, and what only a chart window has. The rows are the workbench's own.
import { List, PictureInPicture2, Pin } from 'lucide-react'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { chartWindowUiStore } from '#features/chart-windows/chartWindowView.ts'
import { flushChartWindowDrawings } from '#features/chart-windows/drawingsReporter.ts'
import { openIndicatorPicker } from '#features/indicators/indicatorScreens.ts'
import { CATALOG_INDICATORS } from '#packages/core/indicators/indicatorMeta.ts'
import { DEFAULT_SHORTCUTS } from '#packages/core/shortcuts/shortcutTable.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { ACTIONS } from '#workbench/places/actions.ts'
import { MODALS } from '#workbench/places/modals.ts'
import type { CommandRow, ControlRow, Face } from '#workbench/places/rows.ts'
import { TOOLBAR } from '#workbench/places/toolbar.ts'

const MODAL_IDS = ['indicators', 'stock-picker', 'shortcut-help']
const SHORTCUTS = new Set(DEFAULT_SHORTCUTS.filter(({ needsWorkbench }) => !needsWorkbench).map(({ id }) => id))

export const CHART_ONLY_MODALS = MODALS.filter(({ id }) => MODAL_IDS.includes(id))
export const CHART_ONLY_ACTIONS = ACTIONS.filter(({ shortcutId }) => shortcutId && SHORTCUTS.has(shortcutId)).map(
  (row) => (row.run === openIndicatorPicker ? { ...row, run: openPickerForBars } : row),
)

/** They stand behind the timeframes. */
export const CHART_TOOLS: readonly ControlRow[] = [
  { ...toolbarRow('indicators'), labelKey: 'toolbar.topbar.indicatorLabel', useFace: useIndicatorFace },
  { ...toolbarRow('research'), useFace: useResearchFace },
]

/** They stand at the right, before the system's own buttons. */
export const WINDOW_TOOLS: readonly CommandRow[] = [
  {
    id: 'chart-window-watchlist',
    group: 'window',
    labelKey: 'shellUi.chartWindow.showWatchlist',
    icon: List,
    useFace() {
      const isOn = chartWindowUiStore((state) => state.watchlistOpen)
      return { isOn, tooltip: t(`shellUi.chartWindow.${isOn ? 'hide' : 'show'}Watchlist`) }
    },
    run: () => chartWindowUiStore.setState(({ watchlistOpen }) => ({ watchlistOpen: !watchlistOpen })),
  },
  {
    id: 'chart-window-pin',
    group: 'window',
    labelKey: 'shellUi.chartWindow.pin',
    icon: Pin,
    useFace() {
      const isOn = chartWindowUiStore((state) => state.pinned)
      return { isOn, tooltip: t(isOn ? 'shellUi.chartWindow.unpin' : 'shellUi.chartWindow.pin') }
    },
    run: () => void togglePinned(),
  },
  {
    id: 'chart-window-dock',
    group: 'window',
    labelKey: 'shellUi.chartWindow.dock',
    tooltipKey: 'shellUi.chartWindow.dockTooltip',
    icon: PictureInPicture2,
    showsLabel: true,
    run: dock,
  },
]

async function togglePinned(): Promise<void> {
  const wanted = !chartWindowUiStore.getState().pinned
  const pinned = await getDesktopBridge().chartWindowSetPinned?.(wanted)
  if (typeof pinned === 'boolean') chartWindowUiStore.setState({ pinned })
  if (wanted && pinned === false) notify.info(t('shellUi.chartWindow.pinUnavailable'))
}

/** The host closes the window, which must have told its last changes by then. */
function dock(): void {
  flushChartWindowDrawings()
  void getDesktopBridge().chartWindowDock?.()
}

/** The key does what the button does, which is off while the chart shows no bars. */
function openPickerForBars(): void {
  if (!isCallAuction(useAppStore.getState())) openIndicatorPicker()
}

function useIndicatorFace(): Face {
  const scriptCount = chartWindowUiStore((state) => state.scriptCount)
  const count = useAppStore(countChartIndicators) + scriptCount
  const isDisabled = useAppStore(isCallAuction)
  return { count, isDisabled, ...(isDisabled && { tooltip: t('toolbar.topbar.callAuctionNoIndicator') }) }
}

/** As the picker counts them: hidden ones too, and none of the analyses, which have a menu of their own. */
function countChartIndicators({ indicators, chartSettings }: AppState): number {
  const isOnChart = ({ type }: { type: string }) => indicators.some((indicator) => indicator.type === type)
  return CATALOG_INDICATORS.filter(isOnChart).length + (chartSettings.showVolume ? 1 : 0)
}

function useResearchFace(): Face {
  return { isDisabled: useAppStore(isCallAuction) }
}

function isCallAuction({ timeframe }: AppState): boolean {
  return timeframe === 'call_auction'
}

function toolbarRow(id: string): CommandRow {
  return TOOLBAR.find((row) => row.id === id) as CommandRow
}
