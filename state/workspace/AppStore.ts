import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { createWatchlistSlice } from '#state/watchlist/watchlistSlice.ts'
import type { AppState, SliceAccess } from './AppState.ts'
import { createChartSlice } from './charts/chartSlice.ts'
import { createIndicatorSlice } from './charts/indicatorSlice.ts'
import { persistAppStoreKey, refuseWritesUntilLoaded } from './persistAppStoreKey.ts'
import { createReplaySlice } from './replay/replaySlice.ts'
import { createSessionSlice } from './sessions/sessionSlice.ts'
import { createGridSlice } from './symbols/gridSlice.ts'
import { createTemplateSlice } from './templates/templateSlice.ts'
import { createReadinessSlice } from './ui/readinessSlice.ts'
import { createUiSlice } from './ui/uiSlice.ts'

/**
 * The workspace store: everything that the user has arranged, and the bars that the charts show. It is put together
 * from slices, each with its fields and actions. An action that changes a stored field writes that one key at once.
 */
export const useAppStore = create<AppState>()((setState, get) => {
  const changedIn = (patch: Partial<AppState>) =>
    Object.entries(patch).filter(([field, value]) => value !== get()[field as keyof AppState])
  const set: SliceAccess['set'] = (patch) => {
    if (changedIn(patch).length > 0) setState(patch)
  }
  const save: SliceAccess['save'] = (stored, passing) => {
    // Subscribers may change the same fields again, so these writes must be issued before they run.
    for (const [key, value] of changedIn(stored)) persistAppStoreKey(key, value, get()[key as keyof AppState])
    set({ ...stored, ...passing })
  }
  const access = { get, set, save }
  return {
    ...createGridSlice(access),
    ...createSessionSlice(access),
    ...createChartSlice(access),
    ...createIndicatorSlice(access),
    ...createTemplateSlice(access),
    ...createReplaySlice(access),
    ...createUiSlice(access),
    ...createReadinessSlice(access),
    ...createWatchlistSlice(access),
  }
})

storeStartsFresh(useAppStore)

/** Returns to the defaults without touching storage. What is known about the data source belongs to no user, and stays. */
export function resetAppStore(): void {
  refuseWritesUntilLoaded()
  const { marketDataReady, dataSourceReady, dataSource } = useAppStore.getState()
  useAppStore.setState({ ...useAppStore.getInitialState(), marketDataReady, dataSourceReady, dataSource }, true)
}
