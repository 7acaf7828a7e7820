import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { asStringList, fieldsOf, isJsonObject, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'

/** How the catalogue knows an instrument. Absent fields are unknown. */
export interface InstrumentIdentity {
  instrumentId?: string
  displaySymbol?: string
  catalogSource?: string
}

const IDENTITY_LENGTHS = { instrumentId: 240, displaySymbol: 120, catalogSource: 64 } as const
export const IDENTITY_FIELDS = Object.keys(IDENTITY_LENGTHS) as (keyof InstrumentIdentity)[]

const WATCH_SOURCES = ['sector', 'dragon', 'opportunity', 'news', 'watchlist', 'chart', 'manual'] as const
export type WatchSource = (typeof WATCH_SOURCES)[number]
const WATCH_STATUSES = ['active', 'removed', 'promotedToHolding'] as const
const WATCH_STAGES = ['pool', 'kept', 'dropped'] as const

/** An instrument that the user wants to follow after the review. */
export interface WatchItem extends InstrumentIdentity {
  id: string
  symbol: string
  name: string
  market: string
  type?: string
  source: WatchSource
  sourceId?: string
  sourceLabel?: string
  note?: string
  status: (typeof WATCH_STATUSES)[number]
  stage: (typeof WATCH_STAGES)[number]
  /** In milliseconds, as is `updatedAt`. */
  addedAt: number
  updatedAt: number
  /** The date of the review from which it was carried over. */
  carriedFromDate?: string
  newsEventIds?: string[]
  price?: number
  changePercent?: number
}

export type WatchItemInput = Partial<WatchItem> &
  Pick<WatchItem, 'symbol' | 'name' | 'market'> & { newsEventId?: string }

export const MAX_WATCH_ITEMS = 100
const MAX_NEWS_EVENTS = 20
const MAINLAND_OR_HONG_KONG_CODE = /^(\d{5,6})(?:\.(?:SH|SZ|BJ|HK))?$/
const QUALIFIED = /\.[A-Z]{2}$/

/** What makes two review items one: "600519.SH" and "600519" are the same. */
export function reviewSymbolKey(symbol: string): string {
  const text = upperText(symbol)
  return MAINLAND_OR_HONG_KONG_CODE.exec(text)?.[1] ?? text
}

/** The watch items that count. */
export function activeWatchItems(items: readonly WatchItem[]): WatchItem[] {
  return items.filter(({ status }) => status !== 'removed')
}

export function pickInstrumentIdentity(value: unknown): InstrumentIdentity {
  const given = fieldsOf(value)
  const identity: InstrumentIdentity = {}
  for (const field of IDENTITY_FIELDS) {
    const text = cut(given[field], IDENTITY_LENGTHS[field])
    if (text) identity[field] = text
  }
  return identity
}

export function normalizeWatchItem(value: unknown): WatchItem | null {
  if (!namesInstrument(value)) return null
  const symbol = upperText(value.symbol)
  if (!symbol) return null
  const { source, status, stage, price, changePercent } = value
  const addedAt = isFiniteNumber(value['addedAt']) ? value['addedAt'] : Date.now()
  const newsEventIds = asStringList(value['newsEventIds']).slice(0, MAX_NEWS_EVENTS)
  return {
    id: trimmedText(value['id']) || `watch:${symbol}`,
    symbol,
    ...pickInstrumentIdentity(value),
    name: cut(value.name, 120) || symbol,
    market: cut(value.market, 20),
    source: isOneOf(source, WATCH_SOURCES) ? source : 'manual',
    status: isOneOf(status, WATCH_STATUSES) ? status : 'active',
    stage: isOneOf(stage, WATCH_STAGES) ? stage : 'pool',
    ...filledTexts(value, { type: 40, sourceId: 160, sourceLabel: 120, note: 500, carriedFromDate: 16 }),
    addedAt,
    updatedAt: isFiniteNumber(value['updatedAt']) ? value['updatedAt'] : addedAt,
    ...(newsEventIds.length > 0 && { newsEventIds }),
    ...(isFiniteNumber(price) && { price }),
    ...(isFiniteNumber(changePercent) && { changePercent }),
  }
}

/** Items of one instrument become one, which keeps the first id and everything that the later ones don't say anew. */
export function normalizeWatchItems(value: unknown): WatchItem[] {
  const items = new Map<string, WatchItem>()
  for (const element of listOf(value)) {
    const item = normalizeWatchItem(element)
    if (!item) continue
    const key = reviewSymbolKey(item.symbol)
    const earlier = items.get(key)
    items.set(key, earlier ? joinItems(earlier, item) : item)
  }
  return withinLimit([...items.values()])
}

/**
 * Puts an instrument at the head of the list, or brings the item that it has up to date. With `reactivateRemoved` false,
 * an item that the user has removed stays removed. A list that is full of items in use stays as it is.
 */
export function addWatchItemToList(
  items: readonly WatchItem[],
  input: WatchItemInput,
  { reactivateRemoved = true } = {},
): WatchItem[] {
  const now = Date.now()
  const newsEventIds = input.newsEventId ? [input.newsEventId] : input.newsEventIds
  const added = normalizeWatchItem({ ...input, newsEventIds, status: 'active', addedAt: now, updatedAt: now })
  if (!added) return [...items]
  const key = reviewSymbolKey(added.symbol)
  const isSame = (item: WatchItem) => reviewSymbolKey(item.symbol) === key
  const known = items.find(isSame)
  const hasRoom = items.length < MAX_WATCH_ITEMS || items.some(({ status }) => status === 'removed')
  if (!known) return hasRoom ? withinLimit([added, ...items]) : [...items]
  if (known.status === 'removed' && !reactivateRemoved) return [...items]
  return items.map((item) => (isSame(item) ? refreshItem(item, added) : item))
}

/**
 * Joins an item that was added before the one that is there already had been read. What the user has set on the added one
 * counts, and all else stays.
 */
export function joinAddedItem(known: WatchItem, added: WatchItem): WatchItem {
  if (isOnlyCarriedOver(added)) return known
  return {
    ...refreshItem(known, added),
    ...(added.note && { note: added.note }),
    ...(added.stage !== 'pool' && { stage: added.stage }),
    ...(added.status !== 'active' && { status: added.status }),
  }
}

/** Whether nobody has looked at an item since it came over from an earlier day. */
export function isOnlyCarriedOver({ carriedFromDate, addedAt, updatedAt }: WatchItem): boolean {
  return carriedFromDate !== undefined && addedAt === updatedAt
}

export function namesInstrument(
  value: unknown,
): value is Record<string, unknown> & { symbol: string; name: string; market: string } {
  return isJsonObject(value) && ['symbol', 'name', 'market'].every((field) => typeof value[field] === 'string')
}

/** The optional texts that hold anything, each cut to its length. */
export function filledTexts<Name extends string>(
  value: Record<string, unknown>,
  lengths: Record<Name, number>,
): Partial<Record<Name, string>> {
  const texts: Partial<Record<Name, string>> = {}
  for (const name in lengths) {
    const text = cut(value[name], lengths[name])
    if (text) texts[name] = text
  }
  return texts
}

export function cut(value: unknown, length: number): string {
  return trimmedText(value).slice(0, length)
}

/** Items that the user has removed make room first. Of all others, the last ones go. */
function withinLimit(items: readonly WatchItem[]): WatchItem[] {
  const kept = [...items]
  while (kept.length > MAX_WATCH_ITEMS)
    kept.splice(
      kept.findLastIndex(({ status }) => status === 'removed'),
      1,
    )
  return kept
}

function refreshItem(known: WatchItem, added: WatchItem): WatchItem {
  const isKnownQualified = QUALIFIED.test(known.symbol) || !QUALIFIED.test(added.symbol)
  return {
    ...added,
    ...known,
    symbol: isKnownQualified ? known.symbol : added.symbol,
    name: known.name || added.name,
    market: known.market || added.market,
    status: known.status === 'promotedToHolding' ? known.status : 'active',
    updatedAt: added.updatedAt,
    carriedFromDate: known.carriedFromDate,
    ...unionOfNews(known, added),
    ...(added.price !== undefined && { price: added.price }),
    ...(added.changePercent !== undefined && { changePercent: added.changePercent }),
  }
}

function joinItems(earlier: WatchItem, later: WatchItem): WatchItem {
  return {
    ...earlier,
    ...later,
    id: earlier.id,
    addedAt: Math.min(earlier.addedAt, later.addedAt),
    ...unionOfNews(earlier, later),
  }
}

function unionOfNews(first: WatchItem, second: WatchItem): Pick<WatchItem, 'newsEventIds'> {
  const ids = [...new Set([...(first.newsEventIds ?? []), ...(second.newsEventIds ?? [])])].slice(0, MAX_NEWS_EVENTS)
  return ids.length > 0 ? { newsEventIds: ids } : {}
}
