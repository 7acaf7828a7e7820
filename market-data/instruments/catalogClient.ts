// The reads of the data service's instrument catalogue. Every row that comes back is checked and registered.
import { throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import {
  CATALOG_FILTER_KEYS,
  MAX_CATALOG_PAGE_ROWS,
  MAX_LOOKUPS_PER_REQUEST,
  type CatalogInstrument,
  type CatalogPage,
  type CatalogRowFilter,
  type InstrumentGroupResult,
} from '#packages/core/wire/catalogue.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { requestMarketData } from '#services/data/requestMarketData.ts'
import { registerCatalogInstrument } from './instrumentRegistry.ts'

const DEFAULT_PAGE_ROWS = 100
/**
 * Ten minutes, counted from the moment the last page of a load has been read.
 */
const WHOLE_CATALOG_LIFETIME_MS = 600_000

interface CatalogPageFilters extends CatalogRowFilter {
  query?: string
  cursor?: string
  limit?: number
}

interface GroupSearch {
  query: string
  limit: number
  groups: { key: string; filters: CatalogRowFilter[] }[]
}

/** What the service says of one lookup. The status is "resolved" or the reason why not. */
interface LookupResolution {
  status: string
  instrumentId: string
}

type Reply = Record<string, unknown>

/**
 * Keyed by asset class. The stored array itself is handed to callers, so sorting or changing it in
 * place would alter what later callers get until the entry expires.
 */
const wholeCatalogs = new Map<string, { expiresAt: number; instruments: CatalogInstrument[] }>()
/**
 * Holds one load for an asset class. A load with a different signal takes the place of an earlier
 * one, which still runs on for its own callers.
 */
const catalogLoads = new Map<string, { signal: AbortSignal | undefined; promise: Promise<CatalogInstrument[]> }>()

onStartFresh(() => {
  wholeCatalogs.clear()
  catalogLoads.clear()
})

export async function fetchInstrumentCatalogPage(
  filters: CatalogPageFilters,
  signal?: AbortSignal,
): Promise<CatalogPage> {
  const query = new URLSearchParams()
  for (const key of ['query', ...CATALOG_FILTER_KEYS, 'cursor'] as const) if (filters[key]) query.set(key, filters[key])
  // A fractional limit is rounded down before it is clamped, so 0 is sent as 1 and a missing limit
  // as 100, within the page maximum.
  query.set('limit', String(clamp(Math.floor(filters.limit ?? DEFAULT_PAGE_ROWS), 1, MAX_CATALOG_PAGE_ROWS)))
  const reply = await read(`${DATA_ROUTES.instruments}?${query.toString()}`, 'instrument catalog', { signal })
  return {
    instruments: acceptRows(reply['instruments']),
    nextCursor: trimmedText(reply['nextCursor']) || undefined,
    hasMore: reply['hasMore'] === true,
  }
}

/** Reads page after page for as long as the caller asks. It fails on a repeated cursor, which would never end. */
export async function* readCatalogPages(
  filters: CatalogRowFilter & { query?: string },
  rowsWanted: () => number,
  signal?: AbortSignal,
): AsyncGenerator<CatalogPage> {
  const seenCursors = new Set<string>()
  for (let cursor: string | undefined; ;) {
    // The first pass has no cursor and so reads from the start. rowsWanted is asked again before
    // each request, which lets a caller want fewer rows as its list fills.
    const page = await fetchInstrumentCatalogPage({ ...filters, cursor, limit: rowsWanted() }, signal)
    // The page is handed over before its cursor is checked. A caller that stops here causes no
    // further request and doesn't meet the cursor error.
    yield page
    if (!page.hasMore) return
    cursor = page.nextCursor
    // A missing cursor would start again at the first page. With replies that all carry the cursor
    // "1", the first page records it, the second page is still yielded, and then this throws.
    if (!cursor || seenCursors.has(cursor)) {
      throw new Error(`instrument catalog returned an invalid cursor for ${filters.assetClass ?? 'a search'}`)
    }
    seenCursors.add(cursor)
  }
}

/** Returns null when the reply holds no instrument. An identifier that the service doesn't know fails with 404. */
export async function fetchCatalogInstrument(
  instrumentId: string,
  errorLabel: string,
  signal?: AbortSignal,
): Promise<CatalogInstrument | null> {
  const reply = await read(`${DATA_ROUTES.instruments}/${encodeURIComponent(instrumentId)}`, errorLabel, { signal })
  const { instrument, dataPlan } = reply
  // The data plan stands beside the instrument in the reply, so it is folded into the row, where
  // it replaces any plan the row had. The requested identifier goes along to the registry as the
  // lookup.
  return acceptRow(dataPlan && isRecord(instrument) ? { ...instrument, dataPlan } : instrument, instrumentId)
}

/** A load that is under way is shared only by callers with the same signal, so that nobody aborts another's load. */
export async function loadInstrumentCatalogByAssetClass(
  assetClass: string,
  signal?: AbortSignal,
): Promise<CatalogInstrument[]> {
  // This comes before the cache, so a caller that has already aborted gets the abort error even
  // when the catalogue is at hand.
  throwIfAborted(signal)
  const cached = wholeCatalogs.get(assetClass)
  if (cached && cached.expiresAt > Date.now()) return cached.instruments
  const running = catalogLoads.get(assetClass)
  // Two callers without a signal both have undefined here, and so share one load.
  if (running && running.signal === signal) return running.promise

  const load = { signal, promise: readAllPages(assetClass, signal) }
  catalogLoads.set(assetClass, load)
  // If a load with another signal has taken this place in the meantime, the comparison keeps the
  // older load from removing the newer one's entry. A failed load is removed as well, so the next
  // call tries again.
  return load.promise.finally(() => catalogLoads.get(assetClass) === load && catalogLoads.delete(assetClass))
}

export async function searchInstrumentGroups(
  { query, limit, groups }: GroupSearch,
  signal?: AbortSignal,
): Promise<InstrumentGroupResult[]> {
  const reply = await read(DATA_ROUTES.search, 'instrument group search', { body: { query, limit, groups }, signal })
  return recordsOf(reply['groups']).map((group) => ({
    key: trimmedText(group['key']),
    instruments: acceptRows(group['instruments']),
    hasMore: group['hasMore'] === true,
  }))
}

/** Asks the batch route. A lookup that the service left out of its reply is missing from the result. */
export async function resolveLookups(lookups: string[], signal?: AbortSignal): Promise<Map<string, LookupResolution>> {
  const resolutions = new Map<string, LookupResolution>()
  // The batches go out one after another. An empty list sends nothing and gives an empty map. If
  // one batch fails the whole call fails, though rows from earlier batches stay registered.
  for (let start = 0; start < lookups.length; start += MAX_LOOKUPS_PER_REQUEST) {
    const body = { lookups: lookups.slice(start, start + MAX_LOOKUPS_PER_REQUEST) }
    const reply = await read(DATA_ROUTES.resolve, 'instruments resolve', { body, signal })
    for (const entry of recordsOf(reply['results'])) {
      const [lookup, status] = [trimmedText(entry['lookup']), trimmedText(entry['status'])]
      // The row goes to the registry under the text that was looked up, while the map carries just
      // the status and identifier.
      if (status === 'resolved') acceptRow(entry['instrument'], lookup)
      resolutions.set(lookup, { status, instrumentId: trimmedText(entry['instrumentId']) })
    }
  }
  return resolutions
}

async function readAllPages(assetClass: string, signal: AbortSignal | undefined): Promise<CatalogInstrument[]> {
  const instruments: CatalogInstrument[] = []
  for await (const page of readCatalogPages({ assetClass }, () => MAX_CATALOG_PAGE_ROWS, signal)) {
    instruments.push(...page.instruments)
  }
  // Reached after the last page, so a load that fails or is aborted part of the way caches
  // nothing.
  wholeCatalogs.set(assetClass, { expiresAt: Date.now() + WHOLE_CATALOG_LIFETIME_MS, instruments })
  return instruments
}

async function read(
  path: string,
  errorLabel: string,
  { body, signal }: { body?: object; signal: AbortSignal | undefined },
): Promise<Reply> {
  const init = body && { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
  const reply = await requestMarketData(path, init ?? { method: 'GET' }, { signal, errorLabel })
  // A reply of another shape counts as an empty one. The readers above then give empty lists, an
  // empty map or null.
  return isRecord(reply) ? reply : {}
}

function acceptRows(value: unknown): CatalogInstrument[] {
  return recordsOf(value).flatMap((row) => acceptRow(row) ?? [])
}

/** A row without an identifier or a symbol is of no use, and is left out. */
function acceptRow(value: unknown, lookup?: string): CatalogInstrument | null {
  if (!isRecord(value) || !trimmedText(value['instrumentId']) || !trimmedText(value['displaySymbol'])) return null
  const row = {
    ...value,
    aliases: Array.isArray(value['aliases']) ? value['aliases'] : [],
    localizedNames: isRecord(value['localizedNames']) ? value['localizedNames'] : {},
  } as CatalogInstrument
  // The registry gets the completed copy, whose aliases are an array and whose localized names are
  // an object, rather than the row as it was sent.
  registerCatalogInstrument(row, lookup)
  return row
}

function recordsOf(value: unknown): Reply[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}
