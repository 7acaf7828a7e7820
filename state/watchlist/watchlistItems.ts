// The watchlist that a new workspace starts with, and the doors for a stored one.
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { normalizeAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { MARKET_CODES } from '#packages/core/markets/marketCode.ts'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord, isRecord } from '#packages/core/records/isRecord.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'

const MARKETS: ReadonlySet<unknown> = new Set(MARKET_CODES)
const LIST_FIELDS = ['aliases', 'supportedIntervals', 'providerBindings']
const METADATA_FIELDS = [
  'name',
  'market',
  'type',
  'kind',
  'displaySymbol',
  'tqsdkSymbol',
  'aliases',
  'instrumentId',
  'marketGroup',
  'productType',
  'sessionProfile',
  'category',
  'catalogSource',
  'quoteSource',
  'klineSource',
  'providerBindings',
  'underlying',
  'settlementCurrency',
] as const

export interface WatchlistGroup {
  id: string
  name: string
  color: string
  /** When the user made or renamed it. Of two devices' versions of one group, the later one stays. */
  updatedAt?: number
}

/** Maps the key of an item to the ids of its groups. An item without groups has no entry. */
export type WatchlistGroupAssign = Record<string, readonly string[]>

/** Names and types are the catalogue's. Each list has a crypto pair, so that something moves at weekends too. */
export const DEFAULT_WATCHLIST_SYMBOLS: readonly StockInfo[] = byEdition<StockInfo[]>({
  cn: [
    { code: '600519', name: '岚川酒业', market: 'SH', type: 'stock' },
    { code: '000001', name: '上证指数', market: 'SH', type: 'index' },
    { code: '000001', name: '璟洲银行', market: 'SZ', type: 'stock' },
    { code: '00700', name: '汀谷软件', market: 'HK', type: 'stock' },
    { code: 'AAPL', name: '峤墨软件', market: 'US', type: 'stock' },
    { code: 'XAU/USD', name: '现货黄金', market: 'FX', type: 'futures' },
    { code: 'BTC/USDT', name: '比特币', market: 'FX', type: 'crypto' },
  ],
  global: [
    { code: 'AAPL', name: 'Qiaomo Software', market: 'US', type: 'stock' },
    { code: '00700', name: 'Tinggu Software', market: 'HK', type: 'stock' },
    { code: 'EUR/USD', name: 'Euro / US Dollar', market: 'FX', type: 'forex' },
    { code: 'XAU/USD', name: 'Gold Spot', market: 'FX', type: 'futures' },
    { code: 'BTC/USDT', name: 'Bitcoin', market: 'FX', type: 'crypto' },
  ],
})

export const DEFAULT_SYMBOL: StockInfo = DEFAULT_WATCHLIST_SYMBOLS[0]!

/** The identity of an item, the same in every window and at the service. */
export function watchlistEntryKey(item: StockInfo): string {
  return toQualifiedCode(item)
}

function isDefaultWatchlist(watchlist: readonly StockInfo[]): boolean {
  const keysOf = (list: readonly StockInfo[]) => list.map(watchlistEntryKey).join()
  return keysOf(watchlist) === keysOf(DEFAULT_WATCHLIST_SYMBOLS)
}

/** Whether the list is the user's own work, and worth keeping. */
export function isRealWatchlist(watchlist: readonly StockInfo[]): boolean {
  return watchlist.length > 0 && !isDefaultWatchlist(watchlist)
}

/** Takes a bare or a qualified code. The qualified one decides, since markets share bare codes. */
export function findWatchlistItem(watchlist: readonly StockInfo[], code: string): StockInfo | undefined {
  return watchlist.find((item) => watchlistEntryKey(item) === code) ?? watchlist.find((item) => item.code === code)
}

/** Returns the stored item itself when the fresh record has nothing new. A bare code never replaces a name. */
export function mergeWatchlistItemMetadata(stored: StockInfo, fresh: StockInfo): StockInfo {
  const isKnown = (field: (typeof METADATA_FIELDS)[number]) =>
    field === 'name' ? !hasPlaceholderName(fresh) : !!fresh[field]?.length
  const news = METADATA_FIELDS.filter((field) => isKnown(field) && !isSameStoredValue(fresh[field], stored[field]))
  return news.length === 0 ? stored : { ...stored, ...Object.fromEntries(news.map((field) => [field, fresh[field]])) }
}

export function hasPlaceholderName(item: StockInfo): boolean {
  const name = item.name.trim().toUpperCase()
  return ['', item.code, watchlistEntryKey(item)].some((code) => code.toUpperCase() === name)
}

export function isSameGroupSet(a: readonly string[], b: readonly string[]): boolean {
  return a.length === b.length && a.every((id) => b.includes(id))
}

/** Older assignments are keyed by the bare code. */
export function watchlistGroupIdsOf(assign: WatchlistGroupAssign, item: StockInfo): readonly string[] {
  const key = [watchlistEntryKey(item), item.code].find((candidate) => Object.hasOwn(assign, candidate))
  return key === undefined ? [] : assign[key]!
}

export function isInWatchlistGroup(assign: WatchlistGroupAssign, item: StockInfo, groupId: string): boolean {
  const groupIds = watchlistGroupIdsOf(assign, item)
  return groupId === DEFAULT_GROUP_ID ? groupIds.length === 0 : groupIds.includes(groupId)
}

/** How many of the instruments each group has. A group without any is missing. */
export function countByGroup(assign: WatchlistGroupAssign, watchlist: readonly StockInfo[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const item of watchlist) {
    const groupIds = watchlistGroupIdsOf(assign, item)
    for (const id of groupIds.length > 0 ? groupIds : [DEFAULT_GROUP_ID]) counts.set(id, (counts.get(id) ?? 0) + 1)
  }
  return counts
}

/** Takes a bare or a qualified code. */
export function watchlistHasCode(watchlist: readonly StockInfo[], code: string): boolean {
  return findWatchlistItem(watchlist, code) !== undefined
}

/** A record that is sound as it was stored is taken unchanged. Normalising costs many times as much as parsing it. */
export function readStoredStock(raw: unknown): StockInfo | null {
  return isSoundStock(raw) ? raw : normalizeStockInfo(raw, { codeStyle: 'preserve' })
}

export function normalizeWatchlist(list: readonly unknown[]): StockInfo[] {
  return list.map(readStoredStock).filter((item) => item !== null)
}

export function normalizeWatchlistAddedAt(raw: unknown): Record<string, number> {
  if (!isPlainRecord(raw)) return {}
  if (Object.values(raw).every(isFiniteNumber)) return raw as Record<string, number>
  return Object.fromEntries(Object.entries(raw).filter((entry): entry is [string, number] => isFiniteNumber(entry[1])))
}

export function normalizeWatchlistGroups(list: readonly unknown[]): WatchlistGroup[] {
  return list.filter(isRecord).flatMap(({ id, name, color, updatedAt }) => {
    const isGroup = typeof id === 'string' && typeof name === 'string'
    if (!isGroup) return []
    return { id, name, color: typeof color === 'string' ? color : '', ...(isFiniteNumber(updatedAt) && { updatedAt }) }
  })
}

/** Also takes the single group id that early versions stored for an item. */
export function normalizeWatchlistGroupAssign(raw: Record<string, unknown>): WatchlistGroupAssign {
  const isGroupId = (id: unknown): id is string => typeof id === 'string' && id !== '' && id !== DEFAULT_GROUP_ID
  const isSound = (ids: unknown) =>
    Array.isArray(ids) && ids.length > 0 && ids.every((id, index) => isGroupId(id) && ids.indexOf(id) === index)
  if (Object.values(raw).every(isSound)) return raw as WatchlistGroupAssign
  const entries = Object.entries(raw).map(([key, ids]) => [key, [...new Set([ids].flat().filter(isGroupId))]] as const)
  return Object.fromEntries(entries.filter(([, ids]) => ids.length > 0))
}

function isSoundStock(raw: unknown): raw is StockInfo {
  if (!isRecord(raw)) return false
  const { code, name, market, type, instrumentId = '' } = raw
  return (
    typeof code === 'string' &&
    code.trim() !== '' &&
    typeof name === 'string' &&
    typeof instrumentId === 'string' &&
    MARKETS.has(market) &&
    normalizeAssetType(type) === type &&
    LIST_FIELDS.every((field) => raw[field] === undefined || Array.isArray(raw[field]))
  )
}
