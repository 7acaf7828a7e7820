// The rankings of a whole stock market, and the members of its boards. A reply that doesn't fit its question fails.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import {
  asStringList,
  fieldsOf,
  isJsonObject,
  isOneOf,
  listOf,
  type Fields,
} from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { DATA_ROUTES, type DataKlineMeta } from '#packages/core/wire/dataRoutes.ts'
import {
  MAX_MEMBER_PAGES,
  MAX_RANK_PAGES,
  MEMBER_PAGE_ROWS,
  OVERVIEW_LANGUAGES,
  RANK_PAGE_ROWS,
  type OverviewLanguage,
} from '#packages/core/wire/marketBoards.ts'
import { dataKlineMetaOf, getDataKlineJson } from '#services/data/dataKlineClient.ts'

const MAX_CODE_LENGTH = 100
const MAX_CATEGORIES = 20
const MAX_SORTS = 6
/**
 * One to 40 lower-case letters or underscores, for the keys of categories and sorts alike.
 */
const KEY = /^[a-z_]{1,40}$/
/**
 * Captures the exchange and the six digits: `cn.stock.sse.600000` gives `sse` and `600000`.
 */
const MAINLAND_ID = /^cn\.stock\.(sse|szse)\.(\d{6})$/

export type RankedMarket = 'CN' | 'US' | 'HK'

/** "ST" ranks instruments, and "BK" boards. */
export interface MarketRankCategory {
  key: string
  type: 'ST' | 'BK'
  sorts: string[]
  defaultSort: string
}

/**
 * `instrumentId` and `plateCode` are never both set. Both are absent when a row has no plate and
 * its id doesn't have the form expected for the market.
 */
export interface MarketRankRow {
  /** Absent for a board, which has a `plateCode`. */
  instrumentId: string | undefined
  plateCode: string | undefined
  symbol: string
  name: string
  localizedNames: Record<string, string>
  assetType: string
  last: number | null
  changePct: number | null
  turnover: number | null
  marketCap: number | null
  popularity: number | null
  delay: boolean
}

export interface MarketRankPage {
  market: string
  key: string
  page: number
  total: number
  rows: MarketRankRow[]
}

export interface PlateMembersPage {
  plate: string
  page: number
  total: number
  members: { symbol: string; name: string; changePct: number | null; last: number | null }[]
}

interface RankQuery {
  market: RankedMarket
  category: MarketRankCategory
  page: number
  sort: string
  order: 'asc' | 'desc'
  lang: OverviewLanguage
}

const numberOf = (value: unknown) => (isFiniteNumber(value) ? value : null)
/**
 * 41.8 gives 41, while -5 and a missing value both give 0.
 */
const countOf = (value: unknown) => Math.max(0, Math.floor(numberOf(value) ?? 0))

/**
 * Kept beside the results, so their types stay free of it. The key is the object itself: a spread
 * or cloned copy has no entry, and an entry doesn't keep its result alive.
 */
const metaByResult = new WeakMap<object, DataKlineMeta>()

/** How old a result is. */
export function boardsResultMeta(result: object | undefined): DataKlineMeta | undefined {
  return result && metaByResult.get(result)
}

/** To be called when an older copy is shown because the service could not be asked again. */
export function markBoardsStale(result: object): void {
  // Puts in a new entry instead of changing the old one, and keeps the time of the fetch so that
  // the age can still be shown.
  metaByResult.set(result, { fetchedAtMs: metaByResult.get(result)?.fetchedAtMs ?? null, stale: true })
}

/** A category whose usual order is not among its own is left out. */
export async function fetchRankCategories(
  market: RankedMarket,
  lang: OverviewLanguage,
  signal?: AbortSignal,
): Promise<MarketRankCategory[]> {
  const { reply, withMeta } = await read(DATA_ROUTES.rankCategories, { market, lang }, signal)
  if (reply['market'] !== market || !Array.isArray(reply['categories'])) throw invalidResponse()
  const categories = reply['categories'].slice(0, MAX_CATEGORIES).flatMap((entry): MarketRankCategory[] => {
    const { key, type, sorts: sortList, default_sort: defaultSort } = fieldsOf(entry)
    // Duplicates and malformed keys go first, then the list is cut to six. The usual order is
    // checked against what remains, so a category whose default stands seventh is left out.
    const sorts = [...new Set(asStringList(sortList))].filter((sort) => KEY.test(sort)).slice(0, MAX_SORTS)
    if (typeof key !== 'string' || !KEY.test(key) || !isOneOf(type, ['ST', 'BK'] as const)) return []
    return isOneOf(defaultSort, sorts) ? [{ key, type, sorts, defaultSort }] : []
  })
  return withMeta(categories)
}

/** 100 rows a page. */
export async function fetchMarketRank(query: RankQuery, signal?: AbortSignal): Promise<MarketRankPage> {
  const { market, category, page, sort, order, lang } = query
  checkPage(page, MAX_RANK_PAGES)
  // Checked against the category's own list, so a sort that belongs to another category is refused
  // with status 400 before any request.
  if (!category.sorts.includes(sort) || !['asc', 'desc'].includes(order)) throw invalidQuery('Unsupported board sort')
  // Used twice: sent as the question, then compared with the reply field by field. `lang` is added
  // just for sending, so the reply needn't repeat it.
  const asked = { market, key: category.key, page, limit: RANK_PAGE_ROWS, sort, order }
  const { reply, withMeta } = await read(DATA_ROUTES.marketRank, { ...asked, lang }, signal)
  // Strict equality, so numbers must come back as numbers. This keeps the rows of another page or
  // order from being shown as the answer.
  const isAnswer = Object.entries(asked).every(([name, value]) => reply[name] === value)
  if (!isAnswer || !Array.isArray(reply['rows'])) throw invalidResponse()
  // Cut to the page size first. Entries that aren't objects go here, and those without a symbol or
  // name after reading, so a page can be shorter than its limit.
  const rows = reply['rows'].slice(0, RANK_PAGE_ROWS).filter(isJsonObject)
  return withMeta({
    market,
    key: category.key,
    page,
    total: countOf(reply['upstream_total']),
    rows: rows.map((row) => readRankRow(row, market)).filter(({ symbol, name }) => symbol && name),
  })
}

/** The members of a board of another market, 50 a page. */
export async function fetchPlateMembers(
  plate: string,
  page: number,
  lang: OverviewLanguage,
  signal?: AbortSignal,
): Promise<PlateMembersPage> {
  if (!plate || plate.length > MAX_CODE_LENGTH) throw invalidQuery('Invalid plate code')
  checkPage(page, MAX_MEMBER_PAGES)
  // The same check as for rankings: what is asked here must come back unchanged, with `lang` left
  // out of the comparison.
  const asked = { plate, page, limit: MEMBER_PAGE_ROWS }
  const { reply, withMeta } = await read(DATA_ROUTES.plateMembers, { ...asked, lang }, signal)
  const isAnswer = Object.entries(asked).every(([name, value]) => reply[name] === value)
  if (!isAnswer || !Array.isArray(reply['members'])) throw invalidResponse()
  const members = listOf(reply['members'])
    .slice(0, MEMBER_PAGE_ROWS)
    .map((member) => fieldsOf(member))
    .map(({ symbol, name, change_pct: change, last }) => {
      return { symbol: trimmedText(symbol), name: trimmedText(name), changePct: numberOf(change), last: numberOf(last) }
    })
    .filter(({ symbol, name }) => symbol && name)
  return withMeta({ plate, page, total: countOf(reply['total']), members })
}

/** Null for a board, and for an instrument that the chart could not find again. */
export function rankRowToInstrument(row: MarketRankRow, market: RankedMarket): StockInfo | null {
  const { instrumentId, plateCode, symbol, name, localizedNames, assetType } = row
  // `readRankRow` has already removed ids of an unexpected form, so a missing id covers those as
  // well as boards.
  if (!instrumentId || plateCode) return null
  // False when there are no localized names. Spreading false adds nothing, so the field is then
  // absent rather than empty.
  const names = Object.keys(localizedNames).length > 0 && { localizedNames }
  if (market !== 'CN') {
    // Outside the mainland the symbol serves as the code, and any asset type other than `etf`
    // counts as a stock.
    return { code: symbol, name, ...names, market, type: assetType === 'etf' ? 'etf' : 'stock', instrumentId }
  }
  // The code comes from the id, not from the symbol: `cn.stock.szse.000001` gives code `000001` on
  // market `SZ`. Without a match the empty array leaves `code` undefined, and the row has no
  // instrument.
  const [, exchange, code] = MAINLAND_ID.exec(instrumentId) ?? []
  if (!code) return null
  return { code, name, ...names, market: exchange === 'sse' ? 'SH' : 'SZ', type: 'stock', instrumentId }
}

/**
 * The one way to the service for this module. It returns the reply with a `withMeta` bound to that
 * reply's age, which each fetch must apply to the object it returns, or `boardsResultMeta` finds
 * nothing for it.
 */
async function read(path: string, params: Record<string, string | number>, signal?: AbortSignal) {
  if (!isOneOf(params['lang'], OVERVIEW_LANGUAGES)) throw invalidQuery('Invalid market language')
  const query = new URLSearchParams(Object.entries(params).map(([name, value]) => [name, String(value)]))
  const reply: unknown = await getDataKlineJson(`${path}?${query}`, signal)
  if (!isPlainRecord(reply)) throw invalidResponse()
  // A reply without usable details counts as current, but with an unknown time of fetching.
  const meta = dataKlineMetaOf(reply) ?? { stale: false, fetchedAtMs: null }
  const withMeta = <Result extends object>(result: Result): Result => {
    // Registers and returns the same object, because the lookup goes by identity.
    metaByResult.set(result, meta)
    return result
  }
  return { reply, withMeta }
}

function readRankRow(row: Fields, market: RankedMarket): MarketRankRow {
  const [id, plateCode] = [trimmedText(row['instrument_id']), trimmedText(row['plate_code']) || undefined]
  // For `US` the id has to start with `global.us-stock.infoway.`; for `CN` it must match the
  // mainland pattern in full. An unknown id is dropped, but the row can still be listed.
  const isKnown =
    market === 'CN' ? MAINLAND_ID.test(id) : id.startsWith(`global.${market.toLowerCase()}-stock.infoway.`)
  // Blank translations are removed, so a name that is present can be shown without a further
  // check.
  const names = Object.entries(fieldsOf(row['localizedNames'])).filter(([, name]) => trimmedText(name))
  return {
    instrumentId: isKnown && !plateCode ? id : undefined,
    plateCode,
    symbol: trimmedText(row['symbol']),
    name: trimmedText(row['name']),
    localizedNames: Object.fromEntries(names) as Record<string, string>,
    assetType: trimmedText(row['asset_type']),
    last: numberOf(row['last']),
    changePct: numberOf(row['chg_pct']),
    turnover: numberOf(row['turnover']),
    marketCap: numberOf(row['market_cap']),
    popularity: numberOf(row['popularity']),
    delay: row['delay'] === true,
  }
}

function checkPage(page: number, last: number): void {
  // The integer check also stops `NaN`, which would pass both comparisons.
  if (!Number.isInteger(page) || page < 1 || page > last) throw invalidQuery('Invalid market page')
}

/**
 * Status 400 marks a question refused here before sending, as opposed to the 502 for a reply that
 * doesn't fit.
 */
function invalidQuery(message: string): HttpError {
  return new HttpError(message, { status: 400, code: 'INVALID_MARKET_BOARDS_QUERY' })
}

function invalidResponse(): HttpError {
  return new HttpError('Invalid market boards response', { status: 502, code: 'INVALID_MARKET_BOARDS_RESPONSE' })
}
