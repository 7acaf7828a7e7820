// The record of what the service has not been told about a user's watchlist yet. `watchlistOutbox.ts` keeps it.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

export const WATCHLIST_SYNC_META_KEY = 'watchlist-sync-meta'

/** An item with all that is needed to put it into a list, here or at the service. */
export interface WatchedItem {
  /** The qualified code. */
  symbol: string
  stock: StockInfo
  groupIds: readonly string[]
  addedAt?: number
}

/** It holds the whole item, because the tab that reconciles may not be the one whose list had it. */
export interface UnsentItem extends WatchedItem {
  changedAt: number
  /** The groups that it has been taken out of, which the service may still have. */
  leftGroupIds?: readonly string[]
}

export interface WatchlistDeletionEntry extends WatchedItem {
  /** The item's position in the list when it was removed. */
  order: number
  deletedAt: number
  /** Set for removals that were made together. They reach the service together, or are all taken back. */
  batchId?: string
}

export interface WatchlistSyncMeta {
  /** A local change has not been reconciled with the service. `unsentItems` says which. */
  dirty: boolean
  lastMutationAt: number
  lastReconciledAt: number
  /** The items that were added or regrouped on this device, by symbol. */
  unsentItems: Record<string, UnsentItem>
  /** The removals that the service has not confirmed, by symbol. */
  deletionOutbox: Record<string, WatchlistDeletionEntry>
}

export function normalizeWatchlistSyncMeta(stored: unknown): WatchlistSyncMeta {
  const raw = isPlainRecord(stored) ? stored : {}
  return {
    dirty: raw['dirty'] === true,
    lastMutationAt: numberOrZero(raw['lastMutationAt']),
    lastReconciledAt: numberOrZero(raw['lastReconciledAt']),
    unsentItems: readEntries(raw['unsentItems'], (item, { changedAt, leftGroupIds }) => ({
      ...item,
      changedAt: numberOrZero(changedAt),
      ...(Array.isArray(leftGroupIds) && { leftGroupIds: readGroupIds(leftGroupIds) }),
    })),
    deletionOutbox: readEntries(raw['deletionOutbox'], readDeletion),
  }
}

/** Returns the user's record with the guest's unsent items, or nothing when the guest has none. */
export function joinUnsentItems(storedOfUser: unknown, storedOfGuest: unknown): WatchlistSyncMeta | undefined {
  const guest = normalizeWatchlistSyncMeta(storedOfGuest)
  const items = Object.values(guest.unsentItems)
  if (items.length === 0) return undefined
  const user = normalizeWatchlistSyncMeta(storedOfUser)
  return {
    ...user,
    dirty: true,
    unsentItems: { ...user.unsentItems, ...guest.unsentItems },
    deletionOutbox: without(user.deletionOutbox, items),
  }
}

export function bySymbol<Entry extends { symbol: string }>(entries: readonly Entry[]): Record<string, Entry> {
  return Object.fromEntries(entries.map((entry) => [entry.symbol, entry]))
}

export function without<Entry extends { symbol: string }>(
  entries: Record<string, Entry>,
  dropped: readonly { symbol: string }[],
): Record<string, Entry> {
  const symbols = new Set(dropped.map(({ symbol }) => symbol))
  return bySymbol(Object.values(entries).filter(({ symbol }) => !symbols.has(symbol)))
}

function readEntries<Entry extends WatchedItem>(
  stored: unknown,
  complete: (item: WatchedItem, raw: Record<string, unknown>) => Entry | undefined,
): Record<string, Entry> {
  const entries = Object.entries(isPlainRecord(stored) ? stored : {}).flatMap(([key, raw]) => {
    if (!isPlainRecord(raw) || !isStock(raw['stock'])) return []
    const { symbol, stock, groupIds, addedAt } = raw
    const item = {
      symbol: trimmedText(symbol) || key.trim(),
      stock,
      groupIds: Array.isArray(groupIds) ? readGroupIds(groupIds) : [],
      ...(isFiniteNumber(addedAt) && { addedAt }),
    }
    return complete(item, raw) ?? []
  })
  return bySymbol(entries)
}

function readDeletion(item: WatchedItem, raw: Record<string, unknown>): WatchlistDeletionEntry | undefined {
  const { deletedAt, batchId } = raw
  if (!isFiniteNumber(deletedAt) || deletedAt <= 0) return undefined
  const order = Math.max(0, Math.trunc(numberOrZero(raw['order'])))
  return { ...item, order, deletedAt, ...(typeof batchId === 'string' && batchId !== '' && { batchId }) }
}

function readGroupIds(ids: unknown[]): string[] {
  return ids.filter((id): id is string => typeof id === 'string' && id !== '')
}

function isStock(raw: unknown): raw is StockInfo {
  if (!isPlainRecord(raw) || trimmedText(raw['code']) === '') return false
  return [raw['name'], raw['market'], raw['type']].every((field) => typeof field === 'string')
}

function numberOrZero(value: unknown): number {
  return isFiniteNumber(value) ? value : 0
}
