// The review as it is compared and joined between tabs. Whatever market a tab shows, the days of every market stand
// side by side here, so that two tabs on different markets don't write over each other.
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import type { ChangePlan } from '#packages/core/records/partialChange.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { HOLDING_PLAN } from '#packages/core/review/ledger/joinHolding.ts'
import { normalizeHolding } from '#packages/core/review/ledger/normalizeHolding.ts'
import { normalizeReviewPreferences } from '#packages/core/review/records/ReviewPreferences.ts'
import {
  EMPTY_REVIEW_WORKFLOW,
  normalizeStockCandidate,
  WORKFLOW_PLAN,
} from '#packages/core/review/records/ReviewWorkflow.ts'
import {
  DEFAULT_REVIEW_MARKET,
  isReviewMarket,
  isReviewStepAvailable,
  REVIEW_MARKETS,
  REVIEW_STEP_IDS,
  type ReviewMarket,
} from '#packages/core/review/reviewMarkets.ts'
import type { ReviewOutboxEntry } from '#state/review/outbox/ReviewOutboxEntry.ts'
import { createReviewFields, NO_DAYS, type MarketDays, type ReviewFields } from '#state/review/ReviewState.ts'
import {
  joinMarketDays,
  marketDaysOf,
  normalizeMarketArchive,
  readMarketDays,
  withNewestDates,
} from './marketArchive.ts'

const REVIEW_STORAGE_VERSION = 12
/** Sector ids have changed their meaning with this version. */
const SECTOR_IDS_VERSION = 7
/** Before this version there was one market, and no archive. */
const MARKETS_VERSION = 12

/** Which day a tab shows. Each tab keeps its own, and the one that was stored last opens in the next. */
const VIEW_FIELDS = [
  'reviewMarket',
  'reviewDate',
  'notesDate',
  'activeStep',
  'selectedSectorKind',
  'selectedSectorId',
  'selectedStockCandidate',
] as const satisfies (keyof ReviewFields)[]

const SHARED_FIELDS = ['holdings', 'initialCapital', 'capitalLedger', 'preferences', 'outbox'] as const

const STORED_FIELDS: readonly (keyof ReviewFields)[] = [
  ...VIEW_FIELDS,
  ...SHARED_FIELDS,
  ...(Object.keys(NO_DAYS) as (keyof MarketDays)[]),
  'marketArchive',
]

type View = Pick<ReviewFields, (typeof VIEW_FIELDS)[number]>
type Shared = Pick<ReviewFields, (typeof SHARED_FIELDS)[number]>

export interface ReviewRecord extends Shared {
  view: View
  /** The dates that the other markets showed last. */
  archivedDates: Partial<Record<ReviewMarket, { reviewDate: string; notesDate: string }>>
  markets: Partial<Record<ReviewMarket, MarketDays>>
}

const BY_DATE: ChangePlan = { each: 'whole' }

export const REVIEW_RECORD_PLAN: ChangePlan = {
  each: 'whole',
  except: {
    holdings: { items: HOLDING_PLAN, newest: 'first' },
    capitalLedger: { items: 'whole', newest: 'first' },
    // Two tabs may owe a write of one record each.
    outbox: { items: 'whole', newest: 'last', key: 'writeId' },
    preferences: { each: 'whole' },
    view: { each: 'whole' },
    markets: {
      each: {
        each: BY_DATE,
        except: {
          notesByDate: { each: { each: 'lines' } },
          // The service, which shares the plan, joins the memo before it applies the rest of a write.
          workflowByDate: { each: { ...WORKFLOW_PLAN, except: { ...WORKFLOW_PLAN.except, battleMemo: 'lines' } } },
          holdingReviewsByDate: { each: { items: 'whole', newest: 'last' } },
        },
      },
    },
  },
}

export function toReviewRecord(state: ReviewFields): ReviewRecord {
  const { reviewMarket, marketArchive, holdings, initialCapital, capitalLedger, preferences, outbox } = state
  const markets: ReviewRecord['markets'] = {}
  const archivedDates: ReviewRecord['archivedDates'] = {}
  for (const [market, { reviewDate, notesDate, ...days }] of Object.entries(marketArchive)) {
    markets[market as ReviewMarket] = days
    archivedDates[market as ReviewMarket] = { reviewDate, notesDate }
  }
  markets[reviewMarket] = marketDaysOf(state)
  const view = Object.fromEntries(VIEW_FIELDS.map((field) => [field, state[field]])) as View
  return { view, archivedDates, markets, holdings, initialCapital, capitalLedger, preferences, outbox }
}

/** Whether anything differs that is stored. */
export function differsFromStored(state: ReviewFields, before: ReviewFields): boolean {
  return STORED_FIELDS.some((field) => state[field] !== before[field])
}

/** The fields that a record gives to a tab. */
export function fieldsOfRecord(record: ReviewRecord): Partial<ReviewFields> {
  const { view, archivedDates, markets, holdings, initialCapital, capitalLedger, preferences, outbox } = record
  const marketArchive: ReviewFields['marketArchive'] = {}
  for (const [name, days] of Object.entries(markets)) {
    const market = name as ReviewMarket
    if (market === view.reviewMarket) continue
    const present = latestBegunTradeDate(Date.now(), market)
    marketArchive[market] = { ...days, ...(archivedDates[market] ?? { reviewDate: present, notesDate: present }) }
  }
  const days = markets[view.reviewMarket] ?? NO_DAYS
  return { ...view, ...days, marketArchive, holdings, initialCapital, capitalLedger, preferences, outbox }
}

/** The record with the dates that only the other one still has. Older ones are not stored, but a tab may be showing them. */
export function withDatesOf(other: ReviewRecord, record: ReviewRecord): ReviewRecord {
  const markets = { ...record.markets }
  for (const [name, days] of Object.entries(other.markets)) {
    const market = name as ReviewMarket
    markets[market] = joinMarketDays(days, markets[market] ?? NO_DAYS)
  }
  return { ...record, markets }
}

/**
 * The record with an empty workflow on each date on which only the other one has any. Compared with that, a new workflow
 * has changed in what the user has set, and not in every field.
 */
export function withWorkflowsFor(other: ReviewRecord, record: ReviewRecord): ReviewRecord {
  const markets = { ...record.markets }
  for (const [name, { workflowByDate }] of Object.entries(other.markets)) {
    const market = name as ReviewMarket
    const days = markets[market] ?? NO_DAYS
    const empty = Object.fromEntries(Object.keys(workflowByDate).map((date) => [date, EMPTY_REVIEW_WORKFLOW]))
    markets[market] = { ...days, workflowByDate: { ...empty, ...days.workflowByDate } }
  }
  return { ...record, markets }
}

/** The form in which the review is stored. Without an account, the device has the only copy of each day. */
export function toStoredReview(
  record: ReviewRecord,
  { isOnlyCopy = false } = {},
): { state: Partial<ReviewFields>; version: number } {
  const kept = isOnlyCopy ? record : { ...record, markets: newestDaysOf(record) }
  return { state: fieldsOfRecord(kept), version: REVIEW_STORAGE_VERSION }
}

function newestDaysOf({ markets, outbox }: ReviewRecord): ReviewRecord['markets'] {
  const trimmed = Object.entries(markets).map(([name, days]) => {
    const isOfMarket = (entry: ReviewOutboxEntry) =>
      'reviewDate' in entry && (entry.market ?? DEFAULT_REVIEW_MARKET) === name
    const owedDates = outbox.flatMap((entry) => (isOfMarket(entry) && 'reviewDate' in entry ? entry.reviewDate : []))
    return [name, withNewestDates(days, owedDates)]
  })
  return Object.fromEntries(trimmed) as ReviewRecord['markets']
}

/** Undefined when nothing is stored. */
export function readStoredReview(value: unknown): ReviewRecord | undefined {
  const { state, version } = fieldsOf(value)
  if (state === undefined) return undefined
  const migrated = migrateStoredReview(fieldsOf(state), isFiniteNumber(version) ? version : 0)
  return toReviewRecord(withOfferedMarket({ ...createReviewFields(), ...migrated }))
}

/** Brings what any version has stored into the present form. */
function migrateStoredReview(stored: Record<string, unknown>, version: number): Partial<ReviewFields> {
  const { activeStep, selectedSectorKind, selectedSectorId, reviewMarket, initialCapital } = stored
  const hasMarkets = version >= MARKETS_VERSION
  const reviewDate = trimmedText(stored['reviewDate']) || latestBegunTradeDate()
  return {
    ...readMarketDays(stored),
    reviewDate,
    notesDate: trimmedText(stored['notesDate']) || reviewDate,
    activeStep: isOneOf(activeStep, REVIEW_STEP_IDS) ? activeStep : 'stock',
    holdings: (listOf(stored['holdings']) as Holding[]).map((holding) => normalizeHolding(holding)),
    initialCapital: isFiniteNumber(initialCapital) ? initialCapital : 0,
    selectedSectorKind: selectedSectorKind === 'concept' ? 'concept' : 'industry',
    selectedSectorId: version < SECTOR_IDS_VERSION ? '' : trimmedText(selectedSectorId),
    selectedStockCandidate: normalizeStockCandidate(stored['selectedStockCandidate']),
    capitalLedger: listOf(stored['capitalLedger']) as ReviewFields['capitalLedger'],
    reviewMarket: hasMarkets && isReviewMarket(reviewMarket) ? reviewMarket : DEFAULT_REVIEW_MARKET,
    marketArchive: hasMarkets ? normalizeMarketArchive(stored['marketArchive']) : {},
    outbox: (listOf(stored['outbox']) as ReviewOutboxEntry[]).map(withMarket),
    preferences: normalizeReviewPreferences(stored['preferences']),
  }
}

/** Another edition may have stored a market that this one doesn't offer. Its days wait in the archive. */
function withOfferedMarket(state: ReviewFields): ReviewFields {
  if (REVIEW_MARKETS.includes(state.reviewMarket)) return state
  const market = REVIEW_MARKETS[0] ?? DEFAULT_REVIEW_MARKET
  const { [market]: own, ...others } = state.marketArchive
  const { reviewDate, notesDate } = state
  const present = latestBegunTradeDate(Date.now(), market)
  return {
    ...state,
    ...NO_DAYS,
    ...(own ?? { reviewDate: present, notesDate: present }),
    reviewMarket: market,
    marketArchive: { ...others, [state.reviewMarket]: { ...marketDaysOf(state), reviewDate, notesDate } },
    activeStep: isReviewStepAvailable(market, state.activeStep) ? state.activeStep : 'market',
  }
}

function withMarket(entry: ReviewOutboxEntry): ReviewOutboxEntry {
  return 'reviewDate' in entry && !entry.market ? { ...entry, market: DEFAULT_REVIEW_MARKET } : entry
}
