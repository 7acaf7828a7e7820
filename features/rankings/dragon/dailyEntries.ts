// The listings of a day as the daily list shows, filters and sorts them.
import type { Translate } from '#app/i18n/i18n.ts'
import { dragonReasonText, readDragonMetric } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { Quality } from '#packages/core/wire/bars.ts'
import type { DragonBoardEntry, DragonSeatRow } from '#packages/core/wire/dragonTiger.ts'
import { classifyDragonReason } from '#packages/core/markets/dragonReasons.ts'
import { computeDragonSignals, STRONG_TOP1, type DragonSignals } from './dragonSignals.ts'
import {
  dragonReasonLabel,
  limitClassOf,
  limitUpReasonLabel,
  type LimitClass,
  readableDragonReason,
} from './listingReasons.ts'
import type { LimitPoolState } from './useLimitPool.ts'

/** From two in a row, limit-ups count as a streak. */
const STREAK = 2

export interface DailyListRow {
  tradeDate: string
  tsCode: string
  name: string
  close: number
  /** In percent, like the turnover rate. */
  pctChange: number
  turnoverRate: number
  /** The day's turnover in yuan, and that of the listed seats. */
  amount: number
  lAmount: number
  /**
   * Negative when the listed seats sold more than they bought.
   */
  netAmount: number
  reason: string
}

export interface DailyEntryView {
  entryId: string
  list: DailyListRow
  /**
   * The loaded detail when this entry is the expanded one and its detail is there, or else the
   * buying seats followed by the selling seats of the board.
   */
  insts: readonly DragonSeatRow[]
  /** The stock's place among those that touched their price limit. */
  limit: LimitListRow | null
  seatCounts: DragonBoardEntry['seatCounts'] | undefined
  /**
   * Stays undefined when the answer lacks it, whereas the figures in `list` fall back to 0.
   */
  institutionNetBuy: number | undefined
  /** How many days in a row the stock has closed at its upper limit. */
  consecutive: number
}

/** What the list has loaded. */
export interface DailyListState {
  loading: boolean
  error: string | null
  quality: Quality
  effectiveAsOf: string | null
  entries: readonly DragonBoardEntry[]
  /**
   * Names the entry to which `expandedDetail` belongs; the other entries ignore the detail. While
   * the detail is null, the expanded entry keeps the seats of the board. A detail that was loaded
   * empty does replace them.
   */
  expandedEntryId: string | null
  expandedDetail: readonly DragonSeatRow[] | null
}

/**
 * `tradeDate` is empty as long as no effective date is known.
 */
export interface DailyViewModel {
  tradeDate: string
  loading: boolean
  error: string | null
  partialReason: string | undefined
  limitPool: LimitPoolState
  entries: readonly DailyEntryView[]
}

/**
 * The type, the table of tests and the check of stored preferences all come from this list. A
 * renamed filter is no longer recognised in what a user has stored, and reading falls back to
 * `all`.
 */
export const DAILY_FILTERS = [
  'all',
  'watchlist',
  'limit-up',
  'limit-down',
  'consecutive',
  'net-buy',
  'inst-buy',
  'strong-top1',
  'offset',
] as const
export type DailyFilter = (typeof DAILY_FILTERS)[number]

/**
 * The record type demands a test for each filter, so a new one without a test does not compile.
 * Signals that are missing count as 0, which fails both `inst-buy` and, with a threshold above 0,
 * `strong-top1`.
 */
const FILTERS: Record<
  DailyFilter,
  (entry: DailyEntryView, signals: DragonSignals, watched: ReadonlySet<string>) => boolean
> = {
  all: () => true,
  watchlist: ({ list }, _, watched) => watched.has(list.tsCode),
  'limit-up': (entry) => limitKindOf(entry)?.startsWith('limit-up') ?? false,
  'limit-down': (entry) => limitKindOf(entry) === 'limit-down',
  consecutive: (_, { consecutive }) => consecutive >= STREAK,
  'net-buy': ({ list }) => list.netAmount > 0,
  'inst-buy': (_, { instNet }) => (instNet ?? 0) > 0,
  'strong-top1': (_, { top1Ratio }) => (top1Ratio ?? 0) >= STRONG_TOP1,
  offset: (_, { offset }) => offset.seats.length > 0,
}

export const DAILY_SORT_KEYS = ['net', 'pct', 'turnover', 'top1', 'inst', 'consec', 'amount'] as const
export type DailySortKey = (typeof DAILY_SORT_KEYS)[number]

/** What each order goes by, the largest first. */
const SORT_VALUES: Record<DailySortKey, (entry: DailyEntryView) => number> = {
  // A large sale matters as much as a large purchase.
  net: ({ list }) => Math.abs(list.netAmount),
  pct: ({ list }) => list.pctChange,
  turnover: ({ list }) => list.turnoverRate,
  top1: (entry) => computeDragonSignals(entry).top1Ratio ?? 0,
  // A listing without institutions goes below even the heaviest institutional sale. With 0 it
  // would stand above all net sellers.
  inst: (entry) => computeDragonSignals(entry).instNet ?? -Infinity,
  consec: (entry) => computeDragonSignals(entry).consecutive,
  amount: ({ list }) => list.amount,
}

/** The descending order: negative when `a` comes first. */
export function compareDailyEntries(a: DailyEntryView, b: DailyEntryView, key: DailySortKey): number {
  // For the key `net`, -40M against 30M compares 40M with 30M, so the sale comes first.
  const [first, second] = [SORT_VALUES[key](a), SORT_VALUES[key](b)]
  // Equality is tested first because two values of -Infinity would subtract to NaN, which is no
  // valid order.
  return first === second ? 0 : second - first
}

/**
 * The signals come from the caller, so that one computation can serve several filters.
 */
export function matchesDailyFilter(
  entry: DailyEntryView,
  signals: DragonSignals,
  filter: DailyFilter,
  watched: ReadonlySet<string>,
): boolean {
  return FILTERS[filter](entry, signals, watched)
}

/**
 * Missing metrics become 0, so a row can be sorted and compared without further checks, but it no
 * longer tells an unknown figure from a real zero. An empty date on the entry gives way to the
 * effective date of the whole list.
 */
export function toDailyListRow(entry: DragonBoardEntry, effectiveDate: string | null): DailyListRow {
  const metric = (name: string) => readDragonMetric(entry, name) ?? 0
  return {
    tradeDate: entry.asOf || effectiveDate || '',
    tsCode: entry.subject.symbol ?? '',
    name: entry.subject.displayName,
    close: metric('close'),
    pctChange: metric('pctChange'),
    turnoverRate: metric('turnoverRate'),
    amount: metric('amount'),
    lAmount: metric('lAmount'),
    netAmount: metric('netBuy'),
    reason: dragonReasonText(entry),
  }
}

/**
 * Joins each board entry with its price limit and, if it is expanded, with its loaded seats. The
 * order of the entries stays as given; filtering and sorting come later.
 */
export function buildDailyViewModel(state: DailyListState, limitPool: LimitPoolState, t: Translate): DailyViewModel {
  const { effectiveAsOf, expandedEntryId, expandedDetail } = state
  // A pool that is not ready or belongs to another day would put wrong limit marks on the stocks,
  // so it is left out, and `limit` is then null throughout.
  const isPoolOfDay = limitPool.status === 'ready' && limitPool.tradeDate === effectiveAsOf
  // Codes are put in capitals here and again at the lookup, so a difference in case does not lose
  // a match.
  const limits = new Map(isPoolOfDay ? limitPool.rows.map((row) => [upperText(row.tsCode), row]) : [])
  return {
    tradeDate: effectiveAsOf ?? '',
    loading: state.loading,
    error: state.error,
    partialReason: partialReasonOf(state.quality, t),
    limitPool,
    entries: state.entries.map((entry) => ({
      entryId: entry.entryId,
      list: toDailyListRow(entry, effectiveAsOf),
      insts: (entry.entryId === expandedEntryId && expandedDetail) || [...entry.buySeats, ...entry.sellSeats],
      limit: limits.get(upperText(entry.subject.symbol)) ?? null,
      seatCounts: entry.seatCounts,
      institutionNetBuy: readDragonMetric(entry, 'institutionNetBuy'),
      consecutive: readDragonMetric(entry, 'limitTimes') ?? 0,
    })),
  }
}

/** Says what an answer lacks; nothing for a whole one. */
export function partialReasonOf(quality: Quality, t: Translate): string | undefined {
  // The quality itself ends the text key, so each quality named here needs a text of that name.
  return ['partial', 'warming', 'stale'].includes(quality) ? t(`panelExtras.dragonBoard.quality.${quality}`) : undefined
}

/** The badge of a row: its price limit, or else the reason for which it is listed. */
export function dailyRowTag(
  { list, limit }: DailyEntryView,
  t: Translate,
): { kind: string; label: string; tooltip: string } | undefined {
  const limitClass = limit && limitClassOf(limit)
  if (limit && limitClass) {
    const label = limitUpReasonLabel(limitClass, t)
    // The first number is the days and the second the limit-ups among them: `5/3` reads as 3 of 5.
    // Any other form gives no match, both stay undefined, and the filter below drops that line
    // from the tooltip.
    const [, days, count] = /^(\d+)\/(\d+)$/.exec(limit.upStat) ?? []
    const lines = [
      limitClass.kind === 'limit-up-consec'
        ? t('panelExtras.dragonDaily.consecutiveLimitUp', { count: limitClass.times })
        : label,
      days && count && t('panelExtras.dragonDaily.upStatTooltip', { days, count }),
      readableDragonReason(list.reason, t),
    ]
    return { kind: limitClass.kind, label, tooltip: lines.filter(Boolean).join('\n') }
  }
  const reasonClass = classifyDragonReason(list.reason)
  // A reason class without a label gives no badge at all.
  const label = dragonReasonLabel(reasonClass, t)
  return label ? { kind: reasonClass, label, tooltip: readableDragonReason(list.reason, t) } : undefined
}

/**
 * Turns both a missing limit and a limit without a class into undefined, so the filters need only
 * one check.
 */
function limitKindOf({ limit }: DailyEntryView): LimitClass['kind'] | undefined {
  return (limit && limitClassOf(limit)?.kind) ?? undefined
}
