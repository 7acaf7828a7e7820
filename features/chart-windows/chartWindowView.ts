// What a chart window shows, which the desktop host keeps for the next start.
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { useEffect } from 'react'
import { getDesktopBridge, isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import type { ChartWindowInit, ChartWindowSlot } from '#packages/core/desktop/chartWindows.ts'
import { isIpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { setChartOnlySymbol } from '#state/workspace/symbols/openSymbol.ts'
import { resolveWatchlistEntry, toChartWindowSymbol } from './chartWindowSymbols.ts'
import { startChartWindowDrawingsReporter } from './drawingsReporter.ts'
import {
  applyChartWatchlistSnapshot,
  installChartWindowWatchlistProxy,
  subscribeChartWatchlistSnapshot,
} from './watchlistProxy.ts'

interface ChartWindowUi {
  pinned: boolean
  watchlistOpen: boolean
  slot: ChartWindowSlot | null
  /** The scripts on its chart. Until they have loaded, those that the host has kept; a new window has none to keep. */
  scriptIds: string[] | undefined
  /** How many of them are indicators. */
  scriptCount: number
  /** The window shows what the host has kept for it, so from now on the host may hear what it shows. */
  isRestored: boolean
}

export const chartWindowUiStore = create<ChartWindowUi>(() => ({
  pinned: false,
  watchlistOpen: true,
  slot: null,
  scriptIds: undefined,
  scriptCount: 0,
  isRestored: false,
}))
storeStartsFresh(chartWindowUiStore)

export function isChartWindow(): boolean {
  return isDetachedChartWindow()
}

/**
 * Brings the window's view into the workspace. Call it when the workspace has loaded, and before a chart shows: the
 * host would otherwise hear of the main window's instrument. The host has nothing for a window of another user.
 */
export async function restoreChartWindowView(): Promise<void> {
  const init = await getDesktopBridge().chartWindowInit?.(currentUserId())
  if (!init || isIpcErrorReply(init)) return
  const { pinned, watchlistOpen, index, limit, watchlist, scriptIds } = init
  if (watchlist) applyChartWatchlistSnapshot(watchlist)
  applyChartWindowView(init)
  chartWindowUiStore.setState({ pinned, watchlistOpen, slot: { index, limit }, scriptIds, isRestored: true })
}

/** Runs what a chart window owes to the host and the main window, as long as its chart is shown. */
export function useChartWindowView(): void {
  useEffect(() => {
    installChartWindowWatchlistProxy()
    const stopSlots = getDesktopBridge().onChartWindowSlot?.((slot) => chartWindowUiStore.setState({ slot }))
    return releaseAll(subscribeChartWatchlistSnapshot(), startChartWindowDrawingsReporter(), reportChanges(), () =>
      stopSlots?.(),
    )
  }, [])
}

function applyChartWindowView({ symbol, timeframe, indicators, showVolume }: ChartWindowInit): void {
  if (symbol) setChartOnlySymbol(resolveWatchlistEntry(symbol))
  const workspace = useAppStore.getState()
  if (timeframe) workspace.setTimeframe(timeframe)
  // The window has reported them from its own workspace.
  if (indicators) useAppStore.setState({ indicators: indicators as IndicatorConfig[] })
  if (showVolume !== undefined) {
    useAppStore.setState(({ chartSettings }) => ({ chartSettings: { ...chartSettings, showVolume } }))
  }
}

function reportChanges(): Release {
  const report = () => {
    const { currentSymbol, timeframe, indicators, chartSettings } = useAppStore.getState()
    const { pinned, watchlistOpen, scriptIds, isRestored } = chartWindowUiStore.getState()
    if (!isRestored) return
    const symbol = currentSymbol && toChartWindowSymbol(currentSymbol)
    getDesktopBridge().chartWindowReportView?.({
      symbol,
      timeframe: timeframe || null,
      indicators,
      showVolume: chartSettings.showVolume,
      pinned,
      watchlistOpen,
      ...(scriptIds && { scriptIds }),
    })
  }
  report()
  return releaseAll(
    useAppStore.subscribe((state, before) => {
      const hasChanged =
        state.currentSymbol !== before.currentSymbol ||
        state.timeframe !== before.timeframe ||
        state.indicators !== before.indicators ||
        state.chartSettings.showVolume !== before.chartSettings.showVolume
      if (hasChanged) report()
    }),
    chartWindowUiStore.subscribe(report),
  )
}
