/*
 * Brings whatever was given for a review day into a `ReviewWorkflow` with every required field
 * set, states how two changed versions are joined, and completes instrument identities from a
 * local copy. `normalizeReviewWorkflow` is the main entry and gives each list or map to a reader
 * of its own. These readers drop entries they can't use, replace unknown choices by a default and
 * keep one item for each key. The empty workflow and the default filters are handed out as shared
 * objects, so results are to be treated as read-only.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import type { ChangePlan } from '#packages/core/records/partialChange.ts'
import { isJsonObject, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import {
  cut,
  filledTexts,
  IDENTITY_FIELDS,
  joinAddedItem,
  namesInstrument,
  normalizeWatchItems,
  pickInstrumentIdentity,
  reviewSymbolKey,
  type InstrumentIdentity,
  type WatchItem,
} from './watchItems.ts'

/**
 * The lists of choices are both the source of the types and what input is checked against, so a
 * new choice is added in one place.
 */
const MARKET_BIASES = ['offense', 'balanced', 'defense'] as const
const SECTOR_MARKS = ['focus', 'watch', 'avoid'] as const
export const RESONANCE_TIMEFRAMES = ['15m', '30m', '1h', '1d'] as const
export type ResonanceTimeframe = (typeof RESONANCE_TIMEFRAMES)[number]
export const PLAN_STANCES = ['probe', 'core', 'avoid', 'observe'] as const
const FILTER_TEMPLATES = ['balanced', 'value', 'active', 'income', 'custom'] as const
const LISTING_BOARDS = ['main', 'chinext', 'star', 'bse'] as const
const CANDIDATE_SOURCES = ['chart', 'watchlist', 'sector', 'opportunity', 'search'] as const

const MAX_OPPORTUNITIES = 50
export const MAX_MEMO_LENGTH = 2000

/** What the user means to do with one instrument on the next day. */
export interface BattlePlanItem {
  id: string
  symbol: string
  name: string
  market: string
  /**
   * "observe" is the fallback and counts as not chosen when `joinAddedPlanItem` joins two items.
   */
  stance: (typeof PLAN_STANCES)[number]
  priceLevel?: string
  condition?: string
  reason?: string
  /**
   * Lower comes first. Gaps and equal numbers are allowed, since sorting settles ties by symbol.
   */
  order: number
  updatedAt: number
}

/** A candidate that a search of the market has found. */
export interface OpportunityItem extends InstrumentIdentity {
  /**
   * Items are told apart by this and not by symbol, so one stock can be listed once for each
   * source, as "fundamental:B" and "resonance:B".
   */
  id: string
  symbol: string
  name: string
  market: string
  type?: string
  source: 'fundamental' | 'resonance'
  status: string
  reason: string
  /** 0 to 99 */
  score: number
  /**
   * 0 when no number was given, where `StockCandidate` has null.
   */
  price: number
  changePercent: number
  createdAt: number
}

export interface OpportunityFilters {
  template: (typeof FILTER_TEMPLATES)[number]
  listingBoards: (typeof LISTING_BOARDS)[number][]
  /**
   * The keys are open; any text is accepted as a criterion, cut to 80 characters.
   */
  fundamental: Record<string, string>
}

/** The stock that is selected in the review window. */
export interface StockCandidate extends InstrumentIdentity {
  symbol: string
  name: string
  market: string
  type?: string
  price: number | null
  changePercent: number | null
  source: (typeof CANDIDATE_SOURCES)[number]
}

/** Everything that a review decides about one trading day of one market, beside its notes. */
export interface ReviewWorkflow {
  marketBias: (typeof MARKET_BIASES)[number] | null
  /** A whole number from 0 to 100. */
  positionPct: number | null
  sectorMarks: Record<string, (typeof SECTOR_MARKS)[number]>
  /** What was done with a news event, by its id: "pending", "planned" and others. */
  newsActions: Record<string, string>
  /** Only the ticked ones. */
  marketChecks: Record<string, true>
  opportunityItems: OpportunityItem[]
  opportunityFilters: OpportunityFilters
  watchItems: WatchItem[]
  battlePlanItems: BattlePlanItem[]
  /**
   * An empty memo is kept as such and differs from null, which stands for no memo.
   */
  battleMemo: string | null
  /** The date whose watch items were carried in, or "cleared" once all were removed. */
  watchCarryFromDate: string | null
  watchResonanceTimeframe: ResonanceTimeframe
  /** In milliseconds. */
  completedAt: number | null
}

/** A workflow is changed by its fields, its lists of instruments by single items, and what was ticked or marked by each mark. */
export const WORKFLOW_PLAN = {
  each: 'whole',
  except: {
    watchItems: {
      items: 'whole',
      newest: 'first',
      // With one time of adding, both are versions of one item.
      join: (known: WatchItem, added: WatchItem) =>
        known.addedAt === added.addedAt ? added : joinAddedItem(known, added),
    },
    battlePlanItems: { items: 'whole', newest: 'last', join: joinAddedPlanItem },
    marketChecks: { each: 'whole' },
    newsActions: { each: 'whole' },
    sectorMarks: { each: 'whole' },
  },
} as const satisfies ChangePlan

/**
 * Shared by the empty workflow and by `normalizeOpportunityFilters`, so a write to it would show
 * up in both.
 */
const DEFAULT_FILTERS: OpportunityFilters = { template: 'balanced', listingBoards: [], fundamental: {} }

/**
 * Returned as it is for input that isn't an object. A change made in place would leak into every
 * later empty review, so changes need a copy.
 */
export const EMPTY_REVIEW_WORKFLOW: ReviewWorkflow = {
  marketBias: null,
  positionPct: null,
  sectorMarks: {},
  newsActions: {},
  marketChecks: {},
  opportunityItems: [],
  opportunityFilters: DEFAULT_FILTERS,
  watchItems: [],
  battlePlanItems: [],
  battleMemo: null,
  watchCarryFromDate: null,
  watchResonanceTimeframe: '1d',
  completedAt: null,
}

/**
 * Reads field by field, so one bad value costs only that field. The position is rounded and then
 * clamped: 104.6 becomes 105 and then 100, while the text "50" gives null. A blank carry date
 * becomes null as well.
 */
export function normalizeReviewWorkflow(value: unknown): ReviewWorkflow {
  if (!isJsonObject(value)) return EMPTY_REVIEW_WORKFLOW
  const { marketBias, positionPct, newsActions, marketChecks, battleMemo, completedAt } = value
  // The fallback to an empty object is needed because `Object.entries` throws on null and
  // undefined. Of these entries only an exact true survives: { a: true, b: 1 } leaves just a.
  const checks = Object.entries(isJsonObject(marketChecks) ? marketChecks : {})
  return {
    marketBias: isOneOf(marketBias, MARKET_BIASES) ? marketBias : null,
    positionPct: isFiniteNumber(positionPct) ? clamp(Math.round(positionPct), 0, 100) : null,
    sectorMarks: normalizeSectorMarks(value['sectorMarks']),
    newsActions: isJsonObject(newsActions) ? (newsActions as Record<string, string>) : {},
    marketChecks: Object.fromEntries(checks.filter((check): check is [string, true] => check[1] === true)),
    opportunityItems: normalizeOpportunityItems(value['opportunityItems']),
    opportunityFilters: normalizeOpportunityFilters(value['opportunityFilters']),
    watchItems: normalizeWatchItems(value['watchItems']),
    battlePlanItems: normalizeBattlePlanItems(value['battlePlanItems']),
    battleMemo: typeof battleMemo === 'string' ? battleMemo : null,
    watchCarryFromDate: cut(value['watchCarryFromDate'], 16) || null,
    watchResonanceTimeframe: normalizeResonanceTimeframe(value['watchResonanceTimeframe']),
    completedAt: isFiniteNumber(completedAt) ? completedAt : null,
  }
}

/** Sorted by their order. Of two items of one instrument, the first stays. */
export function normalizeBattlePlanItems(value: unknown): BattlePlanItem[] {
  // Keyed by `reviewSymbolKey`, so "600519.SH" and "600519" take one place, and the item keeps the
  // spelling that came first.
  const items = new Map<string, BattlePlanItem>()
  for (const element of listOf(value)) {
    if (!namesInstrument(element)) continue
    const symbol = upperText(element.symbol)
    const key = reviewSymbolKey(symbol)
    // The key is empty when the symbol is blank. Skipped items don't raise `items.size`, which
    // serves below as the order of an item without one: the second item kept gets 1.
    if (!key || items.has(key)) continue
    const { stance, order, updatedAt } = element
    items.set(key, {
      id: cut(element['id'], 160) || `battle:${key}`,
      symbol,
      name: cut(element.name, 120) || symbol,
      market: cut(element.market, 20),
      stance: isOneOf(stance, PLAN_STANCES) ? stance : 'observe',
      ...filledTexts(element, { priceLevel: 80, condition: 200, reason: 200 }),
      order: isFiniteNumber(order) ? order : items.size,
      updatedAt: isFiniteNumber(updatedAt) ? updatedAt : 0,
    })
  }
  // Different keys mean different symbols, so the comparison never meets two equal ones, and the
  // result of a tie doesn't depend on the order of the input.
  return [...items.values()].sort((a, b) => a.order - b.order || (a.symbol < b.symbol ? -1 : 1))
}

/** Joins an item that was added before the one that is there already had been read, as `joinAddedItem` does. */
export function joinAddedPlanItem(known: BattlePlanItem, added: BattlePlanItem): BattlePlanItem {
  // Symbol, name, market and place in the list stay as known, and the rest comes from the added
  // item. A text that the added item lacks survives, because `filledTexts` leaves the field out; a
  // field set to undefined would overwrite the known text.
  const { symbol, name, market, order } = known
  // The fallback stance must not undo a decision: "core" joined with an added "observe" stays
  // "core", but with an added "avoid" it becomes "avoid".
  const stance = added.stance === 'observe' ? known.stance : added.stance
  return { ...known, ...added, symbol, name, market, order, stance }
}

/**
 * The first item of an id wins, and the list is cut to 50 only after unusable and repeated items
 * are gone.
 */
export function normalizeOpportunityItems(value: unknown): OpportunityItem[] {
  const items = new Map<string, OpportunityItem>()
  for (const element of listOf(value)) {
    const item = normalizeOpportunityItem(element)
    if (item && !items.has(item.id)) items.set(item.id, item)
  }
  return [...items.values()].slice(0, MAX_OPPORTUNITIES)
}

/** Null also for the patterns that older versions have stored. */
export function normalizeOpportunityItem(value: unknown): OpportunityItem | null {
  if (!namesInstrument(value) || value['source'] === 'pattern') return null
  // Every source but "resonance" becomes "fundamental", so "pattern" has to be turned down before
  // this line.
  const source = value['source'] === 'resonance' ? 'resonance' : 'fundamental'
  const { symbol, name, market, id, status, reason } = value
  // Numbers written as text aren't converted; they give the fallback.
  const numberOf = (field: string, fallback: number) => {
    const number = value[field]
    return isFiniteNumber(number) ? number : fallback
  }
  // A score of 120 ends as 99. Without a time of creation, the item gets the moment of this
  // reading.
  return {
    id: typeof id === 'string' && id ? id : `${source}:${symbol}`,
    symbol,
    ...pickInstrumentIdentity(value),
    name,
    market,
    ...filledTexts(value, { type: 40 }),
    source,
    status: typeof status === 'string' ? status : '',
    reason: typeof reason === 'string' ? reason : '',
    score: clamp(Math.round(numberOf('score', 0)), 0, 99),
    price: numberOf('price', 0),
    changePercent: numberOf('changePercent', 0),
    createdAt: numberOf('createdAt', Date.now()),
  }
}

export function normalizeOpportunityFilters(value: unknown): OpportunityFilters {
  if (!isJsonObject(value)) return DEFAULT_FILTERS
  const { template, fundamental } = value
  const boards = listOf(value['listingBoards'])
  const criteria = Object.entries(isJsonObject(fundamental) ? fundamental : {})
  // The set drops repeated boards and keeps the order of their first appearance. In `flatMap` the
  // outer brackets are what gets flattened, so a pair of key and text stays whole, and an empty
  // array drops the entry.
  return {
    template: isOneOf(template, FILTER_TEMPLATES) ? template : 'balanced',
    listingBoards: [...new Set(boards.filter((board) => isOneOf(board, LISTING_BOARDS)))],
    fundamental: Object.fromEntries(
      criteria.flatMap(([key, text]) => (typeof text === 'string' ? [[key, text.slice(0, 80)]] : [])),
    ),
  }
}

/**
 * Null when symbol, name or market isn't a text. Price and change stay null when unknown, so that
 * they can't be mistaken for a real zero.
 */
export function normalizeStockCandidate(value: unknown): StockCandidate | null {
  if (!namesInstrument(value)) return null
  const { symbol, name, market, price, changePercent, source } = value
  return {
    symbol,
    ...pickInstrumentIdentity(value),
    name,
    market,
    ...filledTexts(value, { type: 40 }),
    price: isFiniteNumber(price) ? price : null,
    changePercent: isFiniteNumber(changePercent) ? changePercent : null,
    source: isOneOf(source, CANDIDATE_SOURCES) ? source : 'sector',
  }
}

export function normalizeSectorMarks(value: unknown): ReviewWorkflow['sectorMarks'] {
  const marks: ReviewWorkflow['sectorMarks'] = {}
  for (const [id, mark] of Object.entries(isJsonObject(value) ? value : {})) {
    // A blank id is dropped, but any other is stored as it came, spaces included, so that it still
    // matches the id it was marked under.
    if (id.trim() && isOneOf(mark, SECTOR_MARKS)) marks[id] = mark
  }
  return marks
}

export function normalizeResonanceTimeframe(value: unknown): ResonanceTimeframe {
  // Other spellings are resolved before the check against the offered ones, so "60m" is accepted
  // as "1h". Checking first would turn it into "1d".
  const timeframe = typeof value === 'string' ? normalizeTimeframe(trimmedText(value)) : '1d'
  return isOneOf(timeframe, RESONANCE_TIMEFRAMES) ? timeframe : '1d'
}

/** The service may know less about an instrument than this device, so what it lacks is taken over from here. */
export function mergeWorkflowIdentities(local: ReviewWorkflow | null, cloud: ReviewWorkflow): ReviewWorkflow {
  // The list of items remains the one of the service: an item that only the local workflow has
  // isn't added. Plan items are left out because they carry no identity fields.
  if (!local) return cloud
  return {
    ...cloud,
    opportunityItems: withKnownIdentities(local.opportunityItems, cloud.opportunityItems),
    watchItems: withKnownIdentities(local.watchItems, cloud.watchItems),
  }
}

function withKnownIdentities<Item extends InstrumentIdentity & { id: string; symbol: string }>(
  known: readonly Item[],
  items: Item[],
): Item[] {
  return items.map((item) => {
    // With all identity fields filled there is nothing to take over, so the search is spared.
    if (IDENTITY_FIELDS.every((field) => item[field])) return item
    const key = reviewSymbolKey(item.symbol)
    // The same id is the surest match. The symbol key helps when both sides made their own item:
    // "w" with "600519" is found for "other" with "600519.SH".
    const source = known.find(({ id }) => id === item.id) ?? known.find(({ symbol }) => reviewSymbolKey(symbol) === key)
    // The item's own identity is spread last, so the local one fills gaps and never replaces what
    // the service knows.
    return source ? { ...item, ...pickInstrumentIdentity(source), ...pickInstrumentIdentity(item) } : item
  })
}
