import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import type { SliceAccess } from '#state/workspace/AppState.ts'
import { addItem, addManyItems, type WatchlistAddResult, type WatchlistBatchAddResult } from './actions/addItems.ts'
import { cleanupOrphanGroupAssigns, createGroup, removeGroup, setGroupsOfItem } from './actions/groups.ts'
import { loadWatchlist } from './actions/loadWatchlist.ts'
import { moveItem } from './actions/moveItem.ts'
import { removeGlobalItems, removeItem, removeItemsOfGroup } from './actions/removeItems.ts'
import type { WatchlistAddOptions } from './server/watchlistApi.ts'
import { WatchlistEdit, type WatchlistCompletionTracker as Tracker } from './WatchlistEdit.ts'
import { DEFAULT_WATCHLIST_SYMBOLS, type WatchlistGroup, type WatchlistGroupAssign } from './watchlistItems.ts'

const ACTIVE_GROUP_KEY = 'watchlistActiveGroup'
export const ALL_GROUPS = 'all'
/** Stands beside the groups, and shows what the user holds. */
export const HOLDINGS_TAB = 'holdings'

/**
 * An action shows its change at once. For a signed-in user it then goes to the service, and is taken back with a toast
 * when the service refuses it. A symbol is a bare or a qualified code.
 */
export interface WatchlistSlice {
  /** The instruments in display order. */
  watchlist: readonly StockInfo[]
  watchlistGroups: WatchlistGroup[]
  watchlistGroupAssign: WatchlistGroupAssign
  /** Maps the key of an item to the time at which it was added. */
  watchlistAddedAt: Record<string, number>
  /** A group's id, `ALL_GROUPS` or `HOLDINGS_TAB`. */
  watchlistActiveGroup: string
  watchlistLoading: boolean
  /** The service has answered for this user. Until then the list may be the default one, or an old one. */
  isWatchlistLoaded: boolean
  /** The notice to show above the list. */
  watchlistError: string | null

  setWatchlistActiveGroup: (groupId: string) => void

  addToWatchlist: (
    stock: StockInfo,
    groupId?: string,
    tracker?: Tracker,
    options?: WatchlistAddOptions,
  ) => WatchlistAddResult
  addManyToWatchlist: (stocks: readonly StockInfo[], groupId?: string) => Promise<WatchlistBatchAddResult>
  batchAddStocks: WatchlistSlice['addManyToWatchlist']
  removeFromWatchlist: (symbol: string, tracker?: Tracker) => void
  /** Returns the number of items removed. */
  removeAllGlobalSymbols: () => number
  /** The group's items leave the watchlist, not only the group. Returns their number. */
  clearWatchlistGroup: (groupId: string, tracker?: Tracker) => number
  reorderWatchlist: (fromIndex: number, toIndex: number, tracker?: Tracker) => void

  /** Changes the list on this device only. */
  replaceLocalWatchlist: (watchlist: readonly StockInfo[]) => void

  addWatchlistGroup: (name: string, color?: string) => 'ok'
  removeWatchlistGroup: (groupId: string) => void
  renameWatchlistGroup: (groupId: string, name: string) => void
  reorderWatchlistGroups: (groups: WatchlistGroup[]) => void
  setStockGroups: (symbol: string, groupIds: readonly string[], tracker?: Tracker) => void
  toggleStockGroup: (symbol: string, groupId: string) => void
  cleanupOrphanGroupAssigns: () => void

  /** It never rejects. Once `isCurrent` returns false, it changes nothing more. */
  loadWatchlistFromCloud: (isCurrent?: () => boolean) => Promise<void>
  retryLoadWatchlist: () => Promise<void>
}

export function createWatchlistSlice(access: SliceAccess): WatchlistSlice {
  const { get, set, save } = access
  const begin = (isCurrent?: () => boolean) => new WatchlistEdit(access, isCurrent)
  const loads = new SerialQueue()
  const returnRetry = new ReturnRetry(() => void get().loadWatchlistFromCloud())

  return {
    watchlist: DEFAULT_WATCHLIST_SYMBOLS,
    watchlistGroups: [],
    watchlistGroupAssign: {},
    watchlistAddedAt: {},
    watchlistActiveGroup: ALL_GROUPS,
    watchlistLoading: false,
    isWatchlistLoaded: false,
    watchlistError: null,

    setWatchlistActiveGroup(watchlistActiveGroup) {
      if (watchlistActiveGroup === get().watchlistActiveGroup) return
      if (get().isStoreLoaded) writeStoredJson(ACTIVE_GROUP_KEY, watchlistActiveGroup)
      set({ watchlistActiveGroup })
    },

    addToWatchlist: (stock, groupId, tracker, options) => addItem(begin(), stock, groupId, tracker, options),
    addManyToWatchlist: (stocks, groupId) => addManyItems(begin(), stocks, groupId),
    batchAddStocks: (stocks, groupId) => get().addManyToWatchlist(stocks, groupId),
    removeFromWatchlist: (symbol, tracker) => removeItem(begin(), symbol, tracker),
    removeAllGlobalSymbols: () => removeGlobalItems(begin()),
    clearWatchlistGroup: (groupId, tracker) => removeItemsOfGroup(begin(), groupId, tracker),
    reorderWatchlist: (fromIndex, toIndex, tracker) => moveItem(begin(), fromIndex, toIndex, tracker),
    replaceLocalWatchlist(watchlist) {
      const edit = begin()
      edit.replace(watchlist.map((stock) => edit.describe(stock)))
    },

    addWatchlistGroup(name, color) {
      const groups = get().watchlistGroups
      save({ watchlistGroups: [...groups, createGroup(groups, name, color)] })
      return 'ok'
    },
    removeWatchlistGroup: (groupId) => removeGroup(begin(), groupId),
    renameWatchlistGroup(groupId, name) {
      const rename = (group: WatchlistGroup) =>
        group.id === groupId ? { ...group, name, updatedAt: Date.now() } : group
      save({ watchlistGroups: get().watchlistGroups.map(rename) })
    },
    reorderWatchlistGroups: (watchlistGroups) => save({ watchlistGroups }),
    setStockGroups: (symbol, groupIds, tracker) => setGroupsOfItem(begin(), symbol, () => groupIds, tracker),
    toggleStockGroup: (symbol, groupId) =>
      setGroupsOfItem(begin(), symbol, (ids) =>
        ids.includes(groupId) ? ids.filter((id) => id !== groupId) : [...ids, groupId],
      ),
    cleanupOrphanGroupAssigns: () => cleanupOrphanGroupAssigns(begin()),

    loadWatchlistFromCloud(isCurrent) {
      const edit = begin(isCurrent)
      return loads.run(async () => {
        if (!edit.isCurrent || !edit.isSignedIn) return
        set({ watchlistLoading: true, watchlistError: null })
        const watchlistError = await loadWatchlist(edit)
        if (!edit.isCurrent) return
        set({ watchlistLoading: false, watchlistError, isWatchlistLoaded: watchlistError === null })
        if (watchlistError === null) returnRetry.reset()
        else returnRetry.wait()
      })
    },
    retryLoadWatchlist: () => get().loadWatchlistFromCloud(),
  }
}

export function readWatchlistActiveGroup(): string {
  return trimmedText(readStoredJson(ACTIVE_GROUP_KEY)) || ALL_GROUPS
}
