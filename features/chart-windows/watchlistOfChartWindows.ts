// The main window's side of the watchlist in chart windows. They show its list, and it carries out what they change.
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { CHART_WATCHLIST_ACTIONS, type ChartWatchlistEdit } from '#packages/core/desktop/chartWindows.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** A drag through the list or an import makes many changes in a row. */
const SNAPSHOT_DELAY_MS = 300

const log = createLogger('chartWindows')

export function startChartWatchlistSnapshotSync(): Release {
  const { chartWatchlistSnapshot, onChartWatchlistEdit } = getDesktopBridge()
  if (!chartWatchlistSnapshot) return () => {}
  const timer = new Timer()
  const publish = () => {
    const { watchlist, watchlistGroups: groups, watchlistGroupAssign: assign } = useAppStore.getState()
    chartWatchlistSnapshot({ watchlist: [...watchlist], groups, assign })
  }
  publish()
  const stopWatching = useAppStore.subscribe((state, before) => {
    const hasChanged =
      state.watchlist !== before.watchlist ||
      state.watchlistGroups !== before.watchlistGroups ||
      state.watchlistGroupAssign !== before.watchlistGroupAssign
    if (hasChanged && !timer.isPending) timer.start(SNAPSHOT_DELAY_MS, publish)
  })
  const stopListening = onChartWatchlistEdit?.(applyChartWatchlistEdit)
  return releaseAll(
    () => stopListening?.(),
    stopWatching,
    () => timer.clear(),
  )
}

/** The chart window hears of the outcome with the next snapshot. */
function applyChartWatchlistEdit({ action, args }: ChartWatchlistEdit): void {
  if (!CHART_WATCHLIST_ACTIONS.includes(action)) return
  if (action === 'reorderWatchlist') return reorderWatchlistByKeys(args)
  const complain = (error: unknown) => log.warn('chart window watchlist action failed', action, error)
  try {
    const run = useAppStore.getState()[action] as (...values: unknown[]) => unknown
    Promise.resolve(run(...args)).catch(complain)
  } catch (error) {
    complain(error)
  }
}

/** Positions would be wrong as soon as one of the two lists has changed. */
function reorderWatchlistByKeys([fromKey, toKey]: unknown[]): void {
  const { watchlist, reorderWatchlist } = useAppStore.getState()
  const keys: unknown[] = watchlist.map(watchlistEntryKey)
  const [from, to] = [keys.indexOf(fromKey), keys.indexOf(toKey)]
  if (from >= 0 && to >= 0 && from !== to) reorderWatchlist(from, to)
}
