// The routes of the dragon-tiger list. Every read belongs to members, and rejects with an `HttpError` when it fails.
import { isJsonObject, fieldsOf, isOneOf, listOf, type Fields } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { QUALITIES } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type {
  DragonBoardEntry,
  DragonBoardKind,
  DragonEntitySubject,
  DragonItem,
  DragonMeta,
  DragonSeatRow,
  DragonSubjectType,
} from '#packages/core/wire/dragonTiger.ts'
import {
  requestMarketData,
  WORKED_OUT_TIMEOUT_MS,
  type MarketRequestOptions,
} from '#services/data/requestMarketData.ts'

/**
 * `toSubject` checks the kind of a seat against this list, and `as const` lets that check narrow
 * the type.
 */
const ENTITY_TYPES = ['branch', 'hot_money', 'institution', 'connect'] as const

/** The sums of a list, by their names. */
export type DragonSummary = Record<string, number | null>

/**
 * What `toReply` makes of any reply. It is complete even when the service leaves parts out: the
 * list is then empty, and so are the sums.
 */
export interface DragonReply<Item> {
  data: { items: Item[]; summary: DragonSummary }
  meta: DragonMeta
}

/**
 * Adds to `data` the days that were asked for and which of them have their list. Dates that are
 * missing in the reply read as empty text.
 */
export interface DragonHistory<Item> extends DragonReply<Item> {
  data: DragonReply<Item>['data'] & {
    range: { rangeDays: number | null; from: string; to: string }
    coverage: { coveredDates: string[]; missingDates: string[] }
  }
}

interface DragonBoardParams {
  /** The latest list, unless a day is given. */
  asOf?: string | undefined
  limit: number
  /** In days; for branches only, like the search. */
  range?: number
  search?: string
}

/** A day's listings, a day's traders, or the branches of the last days. */
export function fetchDragonBoard(
  kind: 'daily',
  params: DragonBoardParams,
  signal?: AbortSignal,
): Promise<DragonReply<DragonBoardEntry>>
/**
 * For a kind known only at run time. The items then have the common fields, and seats and reason
 * are promised for `'daily'` alone.
 */
export function fetchDragonBoard(
  kind: DragonBoardKind,
  params: DragonBoardParams,
  signal?: AbortSignal,
): Promise<DragonReply<DragonItem>>
export async function fetchDragonBoard(
  kind: DragonBoardKind,
  params: DragonBoardParams,
  signal?: AbortSignal,
): Promise<DragonReply<DragonItem>> {
  // `params` may hold undefined or empty values, which `read` leaves out of the query. The longer
  // wait is for answers that the service has to work out first.
  const reply = await read(DATA_ROUTES.dragonBoard, { kind, ...params }, { signal, timeoutMs: WORKED_OUT_TIMEOUT_MS })
  // This choice has to agree with the overloads above: they promise entries for `'daily'`, and the
  // compiler does not check that `toEntry` is what runs for it.
  return toReply(reply, kind === 'daily' ? toEntry : toItem)
}

/** The listings of a stock, or the stocks that a branch or a trader has traded. Newest first. */
export function fetchDragonSubjectHistory(
  type: 'stock',
  id: string,
  params?: { range?: number },
): Promise<DragonHistory<DragonBoardEntry>>
export function fetchDragonSubjectHistory(
  type: DragonSubjectType,
  id: string,
  params?: { range?: number },
): Promise<DragonHistory<DragonItem>>
export async function fetchDragonSubjectHistory(
  type: DragonSubjectType,
  id: string,
  params: { range?: number } = {},
): Promise<DragonHistory<DragonItem>> {
  const reply = await read(DATA_ROUTES.dragonHistory, { type, id, ...params }, { timeoutMs: WORKED_OUT_TIMEOUT_MS })
  // `toReply` passes on only items and summary, so range and coverage are taken from the raw reply
  // below.
  const { data, meta } = toReply(reply, type === 'stock' ? toEntry : toItem)
  const { range, coverage } = fieldsOf(reply['data'])
  const { rangeDays, from, to } = fieldsOf(range)
  const { coveredDates, missingDates } = fieldsOf(coverage)
  return {
    data: {
      ...data,
      range: { rangeDays: numberOrNull(rangeDays), from: trimmedText(from), to: trimmedText(to) },
      coverage: {
        coveredDates: listOf(coveredDates).map(trimmedText),
        missingDates: listOf(missingDates).map(trimmedText),
      },
    },
    meta,
  }
}

/** All seats of a listing: buyers first, the largest of each side before the others. */
export async function fetchDragonEntryDetail(entryId: string): Promise<DragonSeatRow[]> {
  const reply = await read(DATA_ROUTES.dragonEntry, { id: entryId })
  // The order is the one in which the service sends the seats. `toSeats` drops those without a
  // name but does not sort.
  return toSeats(fieldsOf(reply['data'])['seats'])
}

/**
 * Gives undefined both for a metric that is absent and for one that is null, so a caller has one
 * case to handle.
 */
export function readDragonMetric({ metrics }: Pick<DragonItem, 'metrics'>, name: string): number | undefined {
  return numberOrNull(metrics[name]) ?? undefined
}

/** Why a stock was listed, in the exchange's own words. */
export function dragonReasonText({ metrics, reason }: Pick<DragonBoardEntry, 'metrics'> & Partial<DragonBoardEntry>) {
  // `||` and not `??`, because `toEntry` writes an empty text where the reply has no reason. The
  // text among the metrics then serves, which `toItem` keeps as text for such uses.
  return reason?.displayName || trimmedText(metrics['reason'])
}

async function read(path: string, params: object, options: MarketRequestOptions = {}): Promise<Fields> {
  // An undefined value would otherwise be sent as the word "undefined". `{ kind: 'daily', asOf:
  // undefined, limit: 100 }` becomes `kind=daily&limit=100`. A 0 is kept.
  const given = Object.entries(params).filter(([, value]) => value !== undefined && value !== '')
  const query = new URLSearchParams(given.map(([name, value]) => [name, String(value)]))
  // The label is the bare path, without the query, and it overrides a label in `options`.
  return fieldsOf(await requestMarketData(`${path}?${query}`, {}, { ...options, errorLabel: path }))
}

/**
 * Takes any shape of reply without throwing. Entries of the list that are no objects are dropped
 * before `toRecord` sees them, sums that are no numbers become null, and an unknown quality reads
 * as `'unspecified'`.
 */
function toReply<Item>(reply: Fields, toRecord: (fields: Fields) => Item): DragonReply<Item> {
  const [data, meta] = [fieldsOf(reply['data']), fieldsOf(reply['meta'])]
  const summary = Object.entries(fieldsOf(data['summary'])).map(([name, value]) => [name, numberOrNull(value)])
  return {
    data: {
      items: listOf(data['items']).filter(isJsonObject).map(toRecord),
      summary: Object.fromEntries(summary) as DragonSummary,
    },
    meta: {
      quality: isOneOf(meta['quality'], QUALITIES) ? meta['quality'] : 'unspecified',
      effectiveAsOf: trimmedText(meta['effectiveAsOf']) || null,
    },
  }
}

function toItem(fields: Fields): DragonItem {
  const { subjectId, symbol, displayName } = fieldsOf(fields['subject'])
  // Metrics mix numbers with words. Text stays as it came, and whatever is neither text nor a
  // number becomes null.
  const metrics = Object.entries(fieldsOf(fields['metrics'])).map(([name, value]) => [
    name,
    typeof value === 'string' ? value : numberOrNull(value),
  ])
  return {
    entryId: trimmedText(fields['entryId']),
    position: numberOrNull(fields['position']) ?? 0,
    asOf: trimmedText(fields['asOf']),
    subject: {
      subjectId: trimmedText(subjectId),
      symbol: trimmedText(symbol),
      displayName: trimmedText(displayName),
    },
    metrics: Object.fromEntries(metrics) as DragonItem['metrics'],
  }
}

function toEntry(fields: Fields): DragonBoardEntry {
  // Counts sent by the service win, as they may exceed the seats it lists. Without them the listed
  // seats are counted, and a listing has at least its one reason.
  const { buy, sell, reasons } = fieldsOf(fields['seatCounts'])
  const [buySeats, sellSeats] = [toSeats(fields['buySeats']), toSeats(fields['sellSeats'])]
  return {
    ...toItem(fields),
    reason: { displayName: trimmedText(fieldsOf(fields['reason'])['displayName']) },
    seatCounts: {
      buy: numberOrNull(buy) ?? buySeats.length,
      sell: numberOrNull(sell) ?? sellSeats.length,
      reasons: numberOrNull(reasons) ?? 1,
    },
    buySeats,
    sellSeats,
  }
}

function toSeats(value: unknown): DragonSeatRow[] {
  return listOf(value)
    .map((seat) => fieldsOf(seat))
    .map(({ exalter, subject, buy, sell, netBuy }) => {
      // A side that is not given counts as 0, so the net can be worked out where the service sends
      // none: bought 500 and sold 200 give 300. A net that was sent is used as it is.
      const [bought, sold] = [numberOrNull(buy) ?? 0, numberOrNull(sell) ?? 0]
      const seatName = trimmedText(exalter)
      return {
        exalter: seatName,
        subject: toSubject(fieldsOf(subject), seatName),
        buy: bought,
        sell: sold,
        netBuy: numberOrNull(netBuy) ?? bought - sold,
      }
    })
    .filter(({ exalter }) => exalter)
}

/** A kind that this version does not know opens nothing, like an institution. */
function toSubject({ entityType, entityId, displayName, rawName }: Fields, seatName: string): DragonEntitySubject {
  // The two names fall back to the name of the seat, so there is text to show even when the
  // service sent no subject. `entityId` has no fallback and may be empty.
  return {
    entityType: isOneOf(entityType, ENTITY_TYPES) ? entityType : 'institution',
    entityId: trimmedText(entityId),
    displayName: trimmedText(displayName) || seatName,
    rawName: trimmedText(rawName) || seatName,
  }
}
