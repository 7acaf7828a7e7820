import { readList, readRecord, readText, readTexts, readWhole, type Body } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { tooLarge, type Api, type SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { OPERATIONS_HEADERS, OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_WATCHLIST_ENTRIES,
  WATCHLIST_CHANGED_EVENT,
  WATCHLIST_SEEDS,
  type WatchlistChange,
  type WatchlistItem,
} from '#packages/core/wire/watchlist.ts'

export const WATCHLIST = 'watchlist'
const KEY = 'list'
const MAX_GROUPS_OF_ENTRY = 200
/** Every request parses the whole list, which must hold up nobody else. It has room for as many entries as allowed. */
const MAX_LIST_LENGTH = 2 ** 21
const OPTIONAL_TEXTS = ['stockKind', 'instrumentId', 'catalogSource'] as const

type Entry = Omit<WatchlistItem, 'order'>

/** A user's whole list is one document, and an entry's order is its index, so the numbers never have gaps. */
interface Watchlist {
  entries: Entry[]
  /** Set by the first removal. From then on an empty list is the user's own choice, and is not seeded again. */
  hasRemoved: boolean
}

export function addWatchlistRoutes(api: Api, operations: Operations): void {
  api.signedIn('GET', ROUTES.watchlist, ({ docs }) => {
    const catalogue = operations.catalogue()
    return readWatchlist(docs).entries.map((entry, order) => toItem(entry, order, catalogue))
  })
  const addChange = (method: 'POST' | 'PUT' | 'DELETE', path: string, change: (call: SignedInCall) => unknown) =>
    api.signedIn(method, path, (call) => {
      const { docs, session } = call
      const before = docs.getText(WATCHLIST, KEY)?.json
      const answer = change(call)
      // Devices repair entries as they read them. What changes nothing must not make the others read again.
      if (before?.equals(docs.getText(WATCHLIST, KEY)!.json)) return answer
      const payload: WatchlistChange = { sessionIdentity: session.id }
      operations.events.publish(session.userId, WATCHLIST_CHANGED_EVENT, payload)
      return answer
    })
  addChange('POST', ROUTES.watchlist, (call) => addEntry(call, operations))
  addChange('PUT', ROUTES.watchlist, reorder)
  addChange('DELETE', `${ROUTES.watchlist}/:symbol`, removeEntry)
  addChange('PUT', `${ROUTES.watchlist}/:symbol/groups`, setGroups)
}

function addEntry({ body, context, docs }: SignedInCall, { catalogue, now }: Operations): WatchlistItem {
  const fields = readEntry(body)
  const wantedOrder = readWhole('order', body['order'])
  const createdAt = readTime('addedAt', body['addedAt']) ?? new Date(now()).toISOString()
  const { entries, hasRemoved } = readWatchlist(docs)
  const isSeed = isOneOf(context.req.header(OPERATIONS_HEADERS.watchlistSeed), WATCHLIST_SEEDS)
  if (isSeed && hasRemoved) throw new Failure('WATCHLIST_SEED_REFUSED')

  let order = entries.findIndex(({ symbol }) => symbol === fields.symbol)
  if (order >= 0) {
    entries[order] = { ...entries[order], ...fields }
  } else {
    if (entries.length >= MAX_WATCHLIST_ENTRIES) {
      throw new Failure('WATCHLIST_LIMIT_EXCEEDED', { details: { limit: MAX_WATCHLIST_ENTRIES } })
    }
    order = Math.min(wantedOrder ?? Infinity, entries.length)
    entries.splice(order, 0, { groupIds: [], createdAt, ...fields })
  }
  saveWithinLimit(docs, { entries, hasRemoved })
  return toItem(entries[order]!, order, catalogue())
}

/** An absent entry is no failure, or a page's outbox of removals would never empty. */
function removeEntry({ params, docs }: SignedInCall): void {
  const entries = readWatchlist(docs).entries.filter(({ symbol }) => symbol !== params['symbol'])
  docs.put(WATCHLIST, KEY, { entries, hasRemoved: true })
}

function setGroups({ params, body, docs }: SignedInCall): void {
  const groupIds = readTexts('groupIds', body['groupIds'], MAX_GROUPS_OF_ENTRY)
  const watchlist = readWatchlist(docs)
  const entry = watchlist.entries.find(({ symbol }) => symbol === params['symbol'])
  if (!entry) throw new Failure('NOT_FOUND')
  entry.groupIds = groupIds
  saveWithinLimit(docs, watchlist)
}

/** Unknown symbols are ignored, and entries that are not named follow the others. */
function reorder({ body, docs }: SignedInCall): void {
  const orders = new Map(
    readList('items', body['items']).map((item) => {
      const { symbol, order = null } = readRecord('Each item', item)
      return [readText('symbol', symbol), readWhole('order', order)]
    }),
  )
  const rankOf = ({ symbol }: Entry) => orders.get(symbol) ?? Number.MAX_VALUE
  const watchlist = readWatchlist(docs)
  watchlist.entries.sort((a, b) => rankOf(a) - rankOf(b))
  docs.put(WATCHLIST, KEY, watchlist)
}

export function readWatchlist(docs: Documents): Watchlist {
  return docs.get<Watchlist>(WATCHLIST, KEY)?.body ?? { entries: [], hasRemoved: false }
}

/**
 * Adds another account's entries. One that both have is in the groups of both. The joined list may be longer than one
 * that grows by itself, since nobody could say what to leave out.
 */
export function joinWatchlists(docs: Documents, other: Documents): void {
  const { entries, hasRemoved } = readWatchlist(docs)
  if (entries.length > MAX_WATCHLIST_ENTRIES) return
  const theirs = new Map(readWatchlist(other).entries.map((entry) => [entry.symbol, entry]))
  const joined = entries.map((entry) => {
    const groupIds = new Set([...(entry.groupIds ?? []), ...(theirs.get(entry.symbol)?.groupIds ?? [])])
    theirs.delete(entry.symbol)
    return { ...entry, groupIds: [...groupIds] }
  })
  docs.put(WATCHLIST, KEY, { entries: [...joined, ...theirs.values()], hasRemoved })
}

function saveWithinLimit(docs: Documents, watchlist: Watchlist): void {
  const json = JSON.stringify(watchlist)
  if (json.length > MAX_LIST_LENGTH) throw tooLarge(MAX_LIST_LENGTH)
  docs.putText(WATCHLIST, KEY, json)
}

/** Holds only the fields that the request gave. */
function readEntry(body: Body): Entry {
  const entry: Entry = {
    symbol: readText('symbol', body['symbol']).trim(),
    stockName: readText('stockName', body['stockName']),
    stockMarket: readText('stockMarket', body['stockMarket']),
    stockType: readText('stockType', body['stockType']),
  }
  // No path can name a symbol of dots, so such an entry could never be removed.
  if (/^\.{0,2}$/.test(entry.symbol)) throw new InvalidField('symbol', 'must name an instrument')
  for (const field of OPTIONAL_TEXTS) if (body[field] !== undefined) entry[field] = readText(field, body[field])
  if (body['groupIds'] !== undefined) entry.groupIds = readTexts('groupIds', body['groupIds'], MAX_GROUPS_OF_ENTRY)
  return entry
}

function readTime(name: string, value: unknown): string | undefined {
  if (value === undefined) return undefined
  const timeMs = Date.parse(readText(name, value))
  if (Number.isNaN(timeMs)) throw new InvalidField(name, 'must be an ISO 8601 time')
  return new Date(timeMs).toISOString()
}

function toItem(entry: Entry, order: number, catalogue: Catalogue): WatchlistItem {
  const instrument = catalogue.find(entry.instrumentId ?? '') ?? catalogue.findBySymbol(entry.symbol)
  if (!instrument) return { ...entry, order, availabilityStatus: 'unsupported' }
  const { instrumentId, marketGroup, tickSize } = instrument
  const sessionProfile = instrument.schedule.profile.label
  return { ...entry, order, instrumentId, marketGroup, sessionProfile, tickSize, availabilityStatus: 'ready' }
}
