/** The records of the operations service's watchlist routes. */
export const MAX_WATCHLIST_ENTRIES = 4000

/** Stands for the entries that belong to no group. It is never defined, and never stored with an entry. */
export const DEFAULT_GROUP_ID = 'default'
export const MAX_GROUP_NAME_LENGTH = 32

/**
 * The values of the seed header: a page uploads the built-in list, or the one that it still holds while the service's is
 * empty. Neither may fill a list again that its user has emptied on another device.
 */
export const WATCHLIST_SEEDS = ['default', 'refill'] as const
export type WatchlistSeed = (typeof WATCHLIST_SEEDS)[number]

export interface WatchlistAddRequest {
  /** The qualified code, which is the entry's identity. */
  symbol: string
  stockName: string
  stockMarket: string
  stockType: string
  stockKind?: string
  instrumentId?: string
  catalogSource?: string
  /** When this is absent, a known entry keeps its groups. */
  groupIds?: readonly string[]
  /** Where a new entry is inserted. A known one keeps its place. */
  order: number
  /** The time is in ISO 8601 format. */
  addedAt?: string
}

export interface WatchlistItem extends Omit<WatchlistAddRequest, 'addedAt'> {
  /** Older records name a single group in place of `groupIds`. */
  groupId?: string
  /** The time is in ISO 8601 format. */
  createdAt?: string
  displaySymbol?: string
  marketGroup?: string
  sessionProfile?: string
  tickSize?: number
  availabilityStatus?: 'ready' | 'unknown' | 'unsupported'
}

export interface WatchlistPosition {
  symbol: string
  order: number
}

/** The business event after each change of an account's list. Its payload is a `WatchlistChange`. */
export const WATCHLIST_CHANGED_EVENT = 'app:watchlist-changed'

export interface WatchlistChange {
  /** The session that made the change, which needs no news of it. */
  sessionIdentity: string
}
