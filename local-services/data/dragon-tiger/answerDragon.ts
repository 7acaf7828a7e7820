// The three routes of the dragon-tiger list. Its days are those of the lists that are out.
import { readChoice, readText, readWhole, type Query } from '#local-services/http/readRequest.ts'
import { invalid, notFound } from '#local-services/http/Refusal.ts'
import type { Turns } from '#local-services/http/turns.ts'
import { isPublished, PUBLISHED_AT, tradingDaysBack, type Steps } from '#local-services/market/days/MarketDays.ts'
import type { DragonListing } from '#local-services/market/dragon-tiger/DragonLists.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { marketSearchTexts } from '#packages/core/instruments/simplifiedText.ts'
import { shortSeatName } from '#packages/core/markets/dragonSeats.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { holdsSearchText } from '#packages/core/records/toSearchText.ts'
import {
  DRAGON_BOARDS,
  DRAGON_SUBJECT_TYPES,
  MAX_DRAGON_RANGE_DAYS,
  MAX_DRAGON_ROWS,
  MAX_DRAGON_SEARCH_LENGTH,
  type DragonBoardReply,
  type DragonEntryReply,
  type DragonHistoryReply,
  type DragonItem,
  type DragonMeta,
} from '#packages/core/wire/dragonTiger.ts'
import { branchHistory, branchRanking, traderHistory, traderRanking } from './rankSeats.ts'
import { entryIdOf, toListing } from './toListing.ts'

const DEFAULT_ROWS = 100
const DEFAULT_RANGE_DAYS = 30
/** The longest time without a trading day, and more. */
const MAX_DAYS_BACK = 30

/**
 * One `nowMs` serves the whole request, so that the days, the listings and the catalogue agree
 * even if the answer takes several turns.
 */
interface DragonRequest {
  market: SimulatedMarket
  query: Query
  nowMs: number
}

/** `kind` is one of `DRAGON_BOARDS`; `asOf`, `range`, `search` and `limit` are optional. */
export async function answerDragonBoard(request: DragonRequest, turns: Turns): Promise<DragonBoardReply> {
  const { market, query, nowMs } = request
  const kind = readChoice('kind', query['kind'], DRAGON_BOARDS)
  const limit = readWhole('limit', query['limit'], 1, MAX_DRAGON_ROWS) ?? DEFAULT_ROWS
  // Without `asOf`, the board shows the newest list that is out, which before the evening is that
  // of an earlier day.
  const day = readDay(query) ?? latestList(nowMs)
  if (kind === 'branch') {
    const searches = marketSearchTexts(readText('search', query['search'] ?? '', MAX_DRAGON_SEARCH_LENGTH))
    const days = listedDays(rangeOf(query, day), nowMs)
    const listings = await turns.run(listingsOf(market, days, nowMs))
    // The ranking runs in one piece, without steps to pause at, so it waits for a fresh turn.
    await turns.next()
    const ranking = branchRanking(listings).filter(({ subject: { displayName } }) =>
      // Pages write the short name.
      [displayName, shortSeatName(displayName)].some((name) =>
        searches.some((search) => holdsSearchText(name, search)),
      ),
    )
    // `branchCount` is taken before the limit cuts the rows: 130 matches at the default limit give
    // 100 items and a count of 130.
    return {
      data: { items: ranked(ranking.slice(0, limit)), summary: { branchCount: ranking.length } },
      meta: metaOf(day),
    }
  }
  const listings = await turns.run(market.dragonLists.on(day, nowMs))
  // `map` makes a new array, so sorting by net purchase leaves the market's own list in its order.
  const items =
    kind === 'hot-money' ? traderRanking(listings) : listings.map(toListing).sort((a, b) => netOf(b) - netOf(a))
  return { data: { items: ranked(items.slice(0, limit)), summary: { count: items.length } }, meta: metaOf(day) }
}

/** `type` is one of `DRAGON_SUBJECT_TYPES`, `id` the subject's, and `range` a number of days. */
export async function answerDragonHistory(request: DragonRequest, turns: Turns): Promise<DragonHistoryReply> {
  const { market, query, nowMs } = request
  const type = readChoice('type', query['type'], DRAGON_SUBJECT_TYPES)
  const id = readText('id', query['id'])
  // As the rankings do, a seat's history counts back from the last list that is out. On a holiday it would else be empty.
  const last = type === 'stock' ? zonedDay(nowMs, BEIJING_TIME_ZONE) : latestList(nowMs)
  // A range in the query wins over either default.
  const range = rangeOf(query, last, type === 'stock' ? MAX_DRAGON_RANGE_DAYS - 1 : DEFAULT_RANGE_DAYS)
  const days = listedDays(range, nowMs)
  const listings = await turns.run(listingsOf(market, days, nowMs))
  await turns.next()
  const { items, summary } =
    type === 'stock'
      ? stockHistory(request, id, listings)
      : type === 'branch'
        ? branchHistory(market, id, listings, nowMs)
        : traderHistory(id, listings)
  // `coveredDates` are the trading days whose list is out, `missingDates` those in the range whose
  // list is not. A share's history asked for at noon on a trading day thus has today as missing. A
  // range of 30 that ends on 2026-03-03 starts on 2026-02-02, as both ends count.
  return {
    data: {
      items: ranked(items),
      summary,
      range: { rangeDays: range.last - range.first + 1, from: dateKeyOfDay(range.first), to: dateKeyOfDay(range.last) },
      coverage: {
        coveredDates: days.map(dateKeyOfDay),
        missingDates: tradingDaysBack(range.first, range.last)
          .filter((day) => !days.includes(day))
          .map(dateKeyOfDay),
      },
    },
    meta: metaOf(days[0]),
  }
}

/** `id` is the `entryId` of a listing. */
export async function answerDragonEntry(
  { market, query, nowMs }: DragonRequest,
  turns: Turns,
): Promise<DragonEntryReply> {
  const id = readText('id', query['id'])
  // An entry id starts with its list's day, up to the first dot. So only that one list has to be
  // searched.
  const day = dayOfDateKey(id.slice(0, id.indexOf('.')))
  if (Number.isNaN(day)) throw invalid('id must be that of a listing.')
  const listing = (await turns.run(market.dragonLists.on(day, nowMs))).find((one) => entryIdOf(one) === id)
  if (!listing) throw notFound(`listing ${id}`)
  const entry = toListing(listing)
  return { data: { entry, seats: [...entry.buySeats, ...entry.sellSeats] }, meta: metaOf(day) }
}

/**
 * `id` is the share's symbol here. One that is unknown or belongs to another asset class is
 * refused as not found, while a share without listings gets an empty history and a total of 0.
 */
function stockHistory({ market, nowMs }: DragonRequest, id: string, listings: readonly DragonListing[]) {
  const share = market.catalogueAt(nowMs).findBySymbol(id)
  if (share?.assetClass !== 'cn-stock') throw notFound(`A-share ${id}`)
  const own = listings.filter((listing) => listing.share.instrumentId === share.instrumentId).map(toListing)
  return { items: own, summary: { appearances: own.length, totalNet: own.reduce((sum, item) => sum + netOf(item), 0) } }
}

/** Newest first. */
function* listingsOf(market: SimulatedMarket, days: readonly Day[], nowMs: number): Steps<DragonListing[]> {
  const listings: DragonListing[] = []
  for (const day of days) {
    // `yield*` hands on the pauses inside a day's work, and the plain `yield` below adds one after
    // each day. That lets `turns.run` spread a long range over many turns.
    listings.push(...(yield* market.dragonLists.on(day, nowMs)))
    yield
  }
  return listings
}

/**
 * A missing date means the caller's default, but an unreadable one is refused, so that a typing
 * error does not quietly show another day.
 */
function readDay(query: Query): Day | undefined {
  if (!query['asOf']) return undefined
  const day = dayOfDateKey(query['asOf'])
  if (Number.isNaN(day)) throw invalid('asOf must be a date.')
  return day
}

/**
 * Counts calendar days, with `last` included: 1 gives a single day, and 7 starts six days before
 * `last`.
 */
function rangeOf(query: Query, last: Day, defaultDays = DEFAULT_RANGE_DAYS): { first: Day; last: Day } {
  const days = readWhole('range', query['range'], 1, MAX_DRAGON_RANGE_DAYS) ?? defaultDays
  return { first: last - days + 1, last }
}

/**
 * Keeps the order of `tradingDaysBack`, newest first. `latestList` and the history's `metaOf` rely
 * on it when they take the first day.
 */
function listedDays({ first, last }: { first: Day; last: Day }, nowMs: number): Day[] {
  return tradingDaysBack(first, last).filter((day) => isPublished(day, PUBLISHED_AT.dragonTiger, nowMs))
}

/**
 * Falls back to today if no list came out in the days looked through, so callers always have a day
 * to count from.
 */
function latestList(nowMs: number): Day {
  const today = zonedDay(nowMs, BEIJING_TIME_ZONE)
  return listedDays({ first: today - MAX_DAYS_BACK, last: today }, nowMs)[0] ?? today
}

function metaOf(day: Day | undefined): DragonMeta {
  return { quality: 'complete', effectiveAsOf: day === undefined ? null : dateKeyOfDay(day) }
}

function netOf({ metrics }: DragonItem): number {
  return Number(metrics['netBuy'])
}

/**
 * Numbers copies from 1 and leaves the items passed in untouched. Callers sort and cut first, so
 * positions have no gaps.
 */
function ranked<Item extends DragonItem>(items: Item[]): Item[] {
  return items.map((item, i) => ({ ...item, position: i + 1 }))
}
