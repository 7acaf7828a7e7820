// Two small records of each user decide whether an empty list at the service is filled again from this device.
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { readStoredJson, removeStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import type { WatchedItem } from './server/WatchlistSyncMeta.ts'
import { describeItem, type WatchlistFields } from './WatchlistEdit.ts'
import {
  isRealWatchlist,
  normalizeWatchlist,
  normalizeWatchlistAddedAt,
  normalizeWatchlistGroupAssign,
} from './watchlistItems.ts'

export const WATCHLIST_RECOVERY_KEY = 'watchlist-recovery'
const EXPLICIT_CLEAR_KEY = 'watchlist-explicit-clear'

export function writeRecoverySnapshot(
  namespace: string,
  { watchlist, watchlistGroupAssign, watchlistAddedAt }: WatchlistFields,
): void {
  const lists = { watchlist, watchlistGroupAssign, watchlistAddedAt }
  writeStoredJson(WATCHLIST_RECOVERY_KEY, { ...lists, savedAt: Date.now() }, namespace)
}

/** Returns the list that the user had at their last sign-out, or no items when that was none of their own. */
export function readRecoverySnapshot(): WatchedItem[] {
  const stored = readStoredJson(WATCHLIST_RECOVERY_KEY)
  const { watchlist, watchlistGroupAssign, watchlistAddedAt } = isPlainRecord(stored) ? stored : {}
  const fields = {
    watchlist: Array.isArray(watchlist) ? normalizeWatchlist(watchlist) : [],
    watchlistGroupAssign: isPlainRecord(watchlistGroupAssign)
      ? normalizeWatchlistGroupAssign(watchlistGroupAssign)
      : {},
    watchlistAddedAt: normalizeWatchlistAddedAt(watchlistAddedAt),
  }
  return isRealWatchlist(fields.watchlist) ? fields.watchlist.map((stock) => describeItem(fields, stock)) : []
}

/** The user's own action has emptied the list, so nothing may fill it again. */
export function markExplicitClear(): void {
  writeStoredJson(EXPLICIT_CLEAR_KEY, Date.now())
  removeStoredJson(WATCHLIST_RECOVERY_KEY)
}

export function hasExplicitClear(): boolean {
  return readStoredJson(EXPLICIT_CLEAR_KEY) !== undefined
}

export function forgetExplicitClear(): void {
  removeStoredJson(EXPLICIT_CLEAR_KEY)
}
