import { HttpError } from '#packages/core/http/HttpError.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { OPERATIONS_HEADERS, OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type {
  WatchlistAddRequest,
  WatchlistItem,
  WatchlistPosition,
  WatchlistSeed,
} from '#packages/core/wire/watchlist.ts'
import { currentSessionEpoch, staleFailure } from '#services/auth/credentials.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'

export interface WatchlistAddOptions {
  seed?: WatchlistSeed
  addedAt?: number
}

let session = { epoch: -1, queue: new SerialQueue() }

/** The signed-in user's list at the operations service. Every call rejects with an `HttpError`. */
export const watchlistApi = {
  /** Adds the entry at `order`, or updates it in its place. */
  async add(
    stock: StockInfo,
    groupIds: readonly string[] | undefined,
    order: number,
    { seed, addedAt = 0 }: WatchlistAddOptions = {},
  ): Promise<WatchlistItem> {
    const body: WatchlistAddRequest = {
      symbol: toQualifiedCode(stock),
      stockName: stock.name,
      stockMarket: stock.market,
      stockType: stock.type,
      stockKind: stock.kind,
      instrumentId: stock.instrumentId,
      catalogSource: stock.catalogSource,
      groupIds,
      order,
      addedAt: addedAt > 0 ? (new Date(addedAt).toJSON() ?? undefined) : undefined,
    }
    const headers = seed && { [OPERATIONS_HEADERS.watchlistSeed]: seed }
    return readItem(await call('', { method: 'POST', body, headers }))
  },

  async getAll(): Promise<WatchlistItem[]> {
    const items = await call('')
    if (!Array.isArray(items)) throw unreadableAnswer()
    return items.map(readItem)
  },

  remove: (symbol: string) => call(`/${encodeURIComponent(symbol)}`, { method: 'DELETE' }),

  setGroups: (symbol: string, groupIds: readonly string[]) =>
    call(`/${encodeURIComponent(symbol)}/groups`, { method: 'PUT', body: { groupIds } }),

  reorder: (items: readonly WatchlistPosition[]) => call('', { method: 'PUT', body: { items } }),
}

export function groupIdsOfItem({ groupIds, groupId }: WatchlistItem): readonly string[] {
  return groupIds ?? (groupId ? [groupId] : [])
}

export function creationTimeOf({ createdAt = '' }: WatchlistItem): number | undefined {
  return Date.parse(createdAt) || undefined
}

/**
 * Calls go out one at a time. Otherwise a removal could overtake the add before it, and entries that were added in a
 * row could be inserted in another order. A call that is still waiting when the user changes is never sent.
 */
function call(subPath: string, options?: ApiRequestOptions): Promise<unknown> {
  const epoch = currentSessionEpoch()
  if (session.epoch !== epoch) session = { epoch, queue: new SerialQueue() }
  return session.queue.run(() => {
    if (epoch !== currentSessionEpoch()) throw staleFailure()
    return apiRequest(OPERATIONS_ROUTES.watchlist + subPath, options)
  })
}

function readItem(raw: unknown): WatchlistItem {
  if (!isRecord(raw) || typeof raw['symbol'] !== 'string') throw unreadableAnswer()
  return raw as unknown as WatchlistItem
}

function unreadableAnswer(): HttpError {
  return new HttpError('The watchlist service sent an answer of another form.', { code: 'INVALID_RESPONSE' })
}
