/*
 * Answers the catalogue requests: a page of rows, a single instrument, a batch of lookups and a
 * search in groups. Input is read and checked first, then the catalogue is searched or looked up,
 * and the instruments found become wire rows as of the catalogue's day. Pages and groups share the
 * same cut, which also tells whether more rows follow. The two batch answers hand back lazily
 * mapped lists.
 */
import { BAR_ORIGIN } from '#local-services/data/Sources.ts'
import { readList, readRecord, readText, readWhole, type Body, type Query } from '#local-services/http/readRequest.ts'
import { notFound } from '#local-services/http/Refusal.ts'
import { mapLazily, type WithLazyList } from '#local-services/http/succeedWithList.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import {
  CATALOG_FILTER_KEYS,
  MAX_CATALOG_PAGE_ROWS,
  MAX_LOOKUPS_PER_REQUEST,
  MAX_SEARCH_GROUPS,
  type CapabilitiesReply,
  type CatalogPage,
  type ChannelCapability,
  type GroupSearchReply,
  type InstrumentReply,
  type Resolution,
  type ResolveReply,
} from '#packages/core/wire/catalogue.ts'
import { compileFilter, lookUp, searchCatalogue } from './searchCatalogue.ts'
import { toCatalogInstrument } from './toCatalogInstrument.ts'

const STREAMED: ChannelCapability = { channel: 'stream', provider: BAR_ORIGIN, available: true }
const ABSENT: ChannelCapability = { channel: 'none', provider: 'none', available: false }

/** The markets by which pages tell instruments apart, and the data vendors that stand for a market of their own. */
const MARKETS_WITH_DEPTH =
  'cn cn-etf cn-bse hk us jp kr in tw futures fx commodity crypto intl-futures tushare infoway binance okx'.split(' ')
const MARKETS_WITHOUT_DEPTH = ['cn-index', 'sg', 'hyperliquid']

/**
 * The depth table gets an entry for each key of both lists, so a market without depth is marked
 * absent explicitly.
 */
export const CAPABILITIES: CapabilitiesReply = {
  capabilities: {
    quote: STREAMED,
    bar: STREAMED,
    trade: STREAMED,
    depth: STREAMED,
    orderflow: STREAMED,
    infowayEnabled: true,
    infowayDepthEnabled: true,
    depthByMarket: Object.fromEntries([
      ...MARKETS_WITH_DEPTH.map((key) => [key, STREAMED]),
      ...MARKETS_WITHOUT_DEPTH.map((key) => [key, ABSENT]),
    ]) as Record<string, ChannelCapability>,
  },
}

const DEFAULT_ROWS = 100
const MAX_FILTERS_PER_GROUP = 50
const MAX_FILTER_LENGTH = 64

export function answerCataloguePage(catalogue: Catalogue, query: Query): CatalogPage {
  // The whole query serves as the filter record, because `readFilter` picks out the filter keys
  // and ignores the rest.
  const found = searchCatalogue(catalogue, readText('query', query['query'] ?? '')).filter(readFilter(query))
  // The cursor is a plain offset into the results. With cursor 200 and limit 100 the next one is
  // `300`. An offset past the end gives an empty page without a next cursor.
  const [offset, limit] = [readWhole('cursor', query['cursor']) ?? 0, readLimit(query['limit'])]
  const page = pageOf(catalogue, found.slice(offset), limit)
  return page.hasMore ? { ...page, nextCursor: String(offset + limit) } : page
}

export function answerInstrument(catalogue: Catalogue, instrumentId: string): InstrumentReply {
  const instrument = catalogue.find(instrumentId)
  if (!instrument) throw notFound(`instrument ${instrumentId}`)
  return { instrument: toCatalogInstrument(instrument, catalogue.day) }
}

export function answerResolve(catalogue: Catalogue, body: Body): WithLazyList<ResolveReply, 'results'> {
  // The texts are all checked here, before the lazy mapping, so a bad lookup fails the request
  // before any is resolved.
  const lookups = readList('lookups', body['lookups'], MAX_LOOKUPS_PER_REQUEST).map((item) =>
    readText('A lookup', item),
  )
  return { results: mapLazily(lookups, (lookup) => resolve(catalogue, lookup)) }
}

export function answerGroupSearch(catalogue: Catalogue, body: Body): WithLazyList<GroupSearchReply, 'groups'> {
  const query = readText('query', body['query'] ?? '')
  const limit = readLimit(body['limit'])
  const asked = readList('groups', body['groups'], MAX_SEARCH_GROUPS).map(readGroup)
  // The search runs once and its ranking is shared by the groups, each of which filters the same
  // list.
  const found = searchCatalogue(catalogue, query)
  const groups = mapLazily(asked, ({ key, filters }) => {
    // One passing filter is enough, so the filters of a group form a union. A group without
    // filters gets no members, and an instrument may appear in several groups.
    const members = found.filter((instrument) => filters.some((passes) => passes(instrument)))
    return { key, ...pageOf(catalogue, members, limit) }
  })
  return { groups }
}

function resolve(catalogue: Catalogue, lookup: string): Resolution {
  // Two matches are all that is needed: none means not found, one means resolved, and a second
  // makes the lookup ambiguous.
  const [found, another] = lookUp(catalogue, lookup)
  if (!found || another) return { lookup, status: found ? 'ambiguous' : 'not_found' }
  const instrument = toCatalogInstrument(found, catalogue.day)
  return { lookup, status: 'resolved', instrumentId: instrument.instrumentId, instrument }
}

/**
 * `found` must be the full remainder and not yet cut to the limit, or `hasMore` could not be told.
 */
function pageOf({ day }: Catalogue, found: Instrument[], limit: number): CatalogPage {
  return {
    instruments: found.slice(0, limit).map((instrument) => toCatalogInstrument(instrument, day)),
    hasMore: found.length > limit,
  }
}

/** A limit above the page size is not an error. It is capped, and `hasMore` tells the client that more follows. */
function readLimit(value: unknown): number {
  // A missing limit gives 100 rows, unless the cap is lower.
  return Math.min(readWhole('limit', value, 1) ?? DEFAULT_ROWS, MAX_CATALOG_PAGE_ROWS)
}

function readGroup(value: unknown) {
  const { key, filters } = readRecord('A group', value)
  return { key: readText('key', key), filters: readList('filters', filters, MAX_FILTERS_PER_GROUP).map(readFilter) }
}

function readFilter(value: unknown): (instrument: Instrument) => boolean {
  const filter = readRecord('A filter', value)
  // A missing key is read as an empty text, so the compiled filter receives each key.
  const texts = CATALOG_FILTER_KEYS.map((key) => [key, readText(key, filter[key] ?? '', MAX_FILTER_LENGTH)] as const)
  return compileFilter(Object.fromEntries(texts))
}
