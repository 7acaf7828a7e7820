import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import type { SliceAccess } from '#state/workspace/AppState.ts'
import { DEFAULT_WATCHLIST_SYMBOLS, type WatchlistGroup, type WatchlistGroupAssign } from './watchlistItems.ts'

const ACTIVE_GROUP_KEY = 'watchlistActiveGroup'
export const ALL_GROUPS = 'all'

/** Whoever changes `watchlist` calls `reconcileChartSessions` afterwards, since further charts borrow its items. */
export interface WatchlistSlice {
  /** In display order. */
  watchlist: readonly StockInfo[]
  watchlistGroups: WatchlistGroup[]
  watchlistGroupAssign: WatchlistGroupAssign
  /** Maps the key of an item to the time at which it was added. */
  watchlistAddedAt: Record<string, number>
  /** A group's id, or `ALL_GROUPS`. */
  watchlistActiveGroup: string
  watchlistLoading: boolean
  /** The notice to show above the list. */
  watchlistError: string | null

  setWatchlistActiveGroup: (groupId: string) => void
}

export function createWatchlistSlice({ get, set }: SliceAccess): WatchlistSlice {
  return {
    watchlist: DEFAULT_WATCHLIST_SYMBOLS,
    watchlistGroups: [],
    watchlistGroupAssign: {},
    watchlistAddedAt: {},
    watchlistActiveGroup: ALL_GROUPS,
    watchlistLoading: false,
    watchlistError: null,

    setWatchlistActiveGroup(watchlistActiveGroup) {
      if (watchlistActiveGroup === get().watchlistActiveGroup) return
      if (get().isStoreLoaded) writeStoredJson(ACTIVE_GROUP_KEY, watchlistActiveGroup)
      set({ watchlistActiveGroup })
    },
  }
}

export function readWatchlistActiveGroup(): string {
  return trimmedText(readStoredJson(ACTIVE_GROUP_KEY)) || ALL_GROUPS
}
