// The lists that screens build from the catalogue: a category, a keyword in many categories at once, a page of stocks.
import { readCatalogPages, searchInstrumentGroups } from '#market-data/instruments/catalogClient.ts'
import {
  assetTypeOfCatalogClass,
  marketOfCatalogInstrument,
} from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { inChunks } from '#packages/core/records/inChunks.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import {
  MAX_CATALOG_PAGE_ROWS,
  MAX_SEARCH_GROUPS,
  type CatalogInstrument,
  type CatalogRowFilter,
} from '#packages/core/wire/catalogue.ts'
import {
  catalogQueryFromParams,
  categoryCatalogFilter,
  categoryFilterList,
  fanOut,
  type CatalogFilter,
  type CatalogParams,
} from './catalogFilters.ts'
import { subcategoryOf, toPickerItems, type PickerCatalogItem } from './pickerCategories.ts'

const SEARCH_ROWS = { usual: 500, most: 5000 }
const STOCK_PAGE_ROWS = { usual: 100, most: 1000 }
const CATEGORY_ROWS = 1000

interface FoundRows {
  instruments: CatalogInstrument[]
  hasMore: boolean
}

interface ScopeSearch {
  scopes: readonly { key: string; category: string; subcategory?: string }[]
  keyword: string
  limit: number
  signal?: AbortSignal
}

interface StockPageParams extends CatalogParams {
  page?: number
  pageSize?: number
  limit?: number
}

/** One failing page fails the search. */
export async function searchInstrumentCatalog(filter: CatalogFilter, signal?: AbortSignal): Promise<FoundRows> {
  const limit = clamp(Math.floor(filter.limit ?? SEARCH_ROWS.usual), 1, SEARCH_ROWS.most)
  const members = await Promise.all(fanOut(filter).map((member) => readRows(member, { ...filter, limit }, signal)))
  // The row that the query names exactly must not fall behind the limit because its class comes last.
  const isExact = (row: CatalogInstrument) => Number(lowerText(row.displaySymbol) === lowerText(filter.query))
  const rows = members.flatMap(({ instruments }) => instruments).sort((a, b) => isExact(b) - isExact(a))
  return cut(
    rows.filter(rowSieve()),
    limit,
    members.some(({ hasMore }) => hasMore),
  )
}

/** Searches many categories in one request. A scope that the catalogue does not hold is left out of the answer. */
export async function searchCatalogScopes({
  scopes,
  keyword: query,
  limit,
  signal,
}: ScopeSearch): Promise<{ key: string; items: PickerCatalogItem[]; hasMore: boolean }[]> {
  const groups = scopes
    .map(({ key, category, subcategory }) => ({ key, filters: categoryFilterList(category, subcategory) }))
    .filter(({ filters }) => filters.length > 0)
  const replies = await Promise.all(
    inChunks(groups, MAX_SEARCH_GROUPS).map((chunk) => searchInstrumentGroups({ query, limit, groups: chunk }, signal)),
  )
  const answers = replies.flat().map(async (group) => {
    const scope = scopes.find(({ key }) => key === group.key)
    if (!scope) return []
    const filter = categoryCatalogFilter(scope.category, scope.subcategory)
    let found = cut(group.instruments.filter(rowSieve(filter.subcategory)), limit, group.hasMore)
    // The service has counted the rows of other subcategories against the limit, so this one's may lie behind them.
    if (filter.subcategory && found.hasMore && found.instruments.length < limit) {
      found = await searchInstrumentCatalog({ ...filter, query, limit }, signal)
    }
    return [{ key: group.key, items: toPickerItems(found.instruments), hasMore: found.hasMore }]
  })
  return (await Promise.all(answers)).flat()
}

/** The category "sector" lists nothing: boards come from the reference data. */
export async function fetchCategoryInstruments(params: CatalogParams & { limit?: number }, signal?: AbortSignal) {
  const { category = 'all', subcategory, keyword, limit = CATEGORY_ROWS } = params
  const found =
    category === 'sector'
      ? { instruments: [], hasMore: false }
      : await searchInstrumentCatalog({ ...catalogQueryFromParams(params), limit }, signal)
  return {
    items: toPickerItems(found.instruments),
    total: totalOf(found),
    meta: { source: 'backend-catalog', generatedAt: Date.now(), category, subcategory, keyword },
  }
}

/** Pages count from 1. */
export async function fetchCatalogStockPage(params: StockPageParams) {
  const page = Math.max(1, Math.floor(params.page ?? 1))
  const pageSize = clamp(Math.floor(params.pageSize ?? params.limit ?? STOCK_PAGE_ROWS.usual), 1, STOCK_PAGE_ROWS.most)
  const filter = catalogQueryFromParams(params)
  const found = await searchInstrumentCatalog({ ...filter, limit: page * pageSize })
  return {
    items: toPickerItems(found.instruments.slice((page - 1) * pageSize)),
    total: totalOf(found),
    meta: {
      source: 'backend-catalog',
      mode: filter.query ? 'search' : 'universe',
      degraded: false,
      generatedAt: Date.now(),
    },
  }
}

export function fetchStockListPage(
  list: Pick<StockPageParams, 'market' | 'assetType' | 'keyword' | 'page' | 'pageSize'>,
) {
  return fetchCatalogStockPage({ ...list, pageSize: positiveOr(list.pageSize, STOCK_PAGE_ROWS.usual) })
}

export async function fetchFuturesContracts(params: { product_id?: string; exchange_id?: string; ins_class?: string }) {
  const { product_id: productId, exchange_id: exchangeId, ins_class: insClass } = params
  const filter = { query: productId, exchange: exchangeId, assetClass: 'cn-futures', limit: SEARCH_ROWS.most }
  const codes = (await searchInstrumentCatalog(filter)).instruments.map(({ displaySymbol }) => displaySymbol)
  return { insClass, exchangeId, productId, codes, count: codes.length }
}

async function readRows(
  member: CatalogRowFilter,
  { query, subcategory, limit }: CatalogFilter & { limit: number },
  signal?: AbortSignal,
): Promise<FoundRows> {
  const rows: CatalogInstrument[] = []
  const isWanted = rowSieve(subcategory)
  // Most rows of a page may belong to other subcategories, and small pages would then take many requests.
  const rowsWanted = () => (subcategory ? MAX_CATALOG_PAGE_ROWS : limit - rows.length)
  for await (const page of readCatalogPages({ ...member, query }, rowsWanted, signal)) {
    rows.push(...page.instruments.filter(isWanted))
    if (rows.length >= limit) return cut(rows, limit, page.hasMore)
  }
  return { instruments: rows, hasMore: false }
}

/** Returns a filter that passes each listing once, unless it has ended, cannot be classified or belongs elsewhere. */
function rowSieve(subcategory?: string): (row: CatalogInstrument) => boolean {
  const seen = new Set<string>()
  return (row) => {
    if (row.status === 'inactive' || !marketOfCatalogInstrument(row) || !assetTypeOfCatalogClass(row.assetClass))
      return false
    if (subcategory && subcategoryOf(row) !== subcategory) return false
    const keys = [row.instrumentId, `${row.assetClass}|${row.exchange}|${row.displaySymbol}`].map(lowerText)
    if (keys.some((key) => seen.has(key))) return false
    for (const key of keys) seen.add(key)
    return true
  }
}

function cut(rows: CatalogInstrument[], limit: number, hasMore: boolean): FoundRows {
  return { instruments: rows.slice(0, limit), hasMore: hasMore || rows.length > limit }
}

/** The catalogue tells no total. One more than was read says that there is more. */
function totalOf({ instruments, hasMore }: FoundRows): number {
  return instruments.length + Number(hasMore)
}
