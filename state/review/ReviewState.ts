import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import type { CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import type {
  HoldingReview,
  NoteKey,
  ReviewNotes,
  ReviewSession,
  ReviewSnapshot,
} from '#packages/core/review/records/ReviewDay.ts'
import { DEFAULT_REVIEW_PREFERENCES, type ReviewPreferences } from '#packages/core/review/records/ReviewPreferences.ts'
import type { BattlePlanItem, ReviewWorkflow, StockCandidate } from '#packages/core/review/records/ReviewWorkflow.ts'
import type { WatchItemInput } from '#packages/core/review/records/watchItems.ts'
import { REVIEW_MARKETS, type ReviewMarket, type ReviewStepId } from '#packages/core/review/reviewMarkets.ts'
import type { DayAddress } from './fieldsOnDay.ts'
import type { ReviewOutboxEntry } from './outbox/ReviewOutboxEntry.ts'

/** What one market's reviews hold, by date. */
export interface MarketDays {
  notesByDate: Record<string, ReviewNotes>
  workflowByDate: Record<string, ReviewWorkflow>
  holdingReviewsByDate: Record<string, HoldingReview[]>
  sessionsByDate: Record<string, ReviewSession | null>
  snapshotsByDate: Record<string, ReviewSnapshot | null>
}

/** A market that is not under review at present. */
export interface MarketArchiveEntry extends MarketDays {
  reviewDate: string
  notesDate: string
}

export type MarketArchive = Partial<Record<ReviewMarket, MarketArchiveEntry>>

export interface ReviewFields extends MarketDays {
  isOpen: boolean
  isMinimized: boolean
  activeStep: ReviewStepId
  reviewMarket: ReviewMarket
  marketArchive: MarketArchive
  reviewDate: string
  notesDate: string
  /** The whole ledger of all markets, newest first, with what was deleted. */
  holdings: Holding[]
  initialCapital: number
  /** Newest first. */
  capitalLedger: CapitalEntry[]
  selectedSectorKind: 'industry' | 'concept'
  selectedSectorId: string
  selectedStockSymbol: string
  selectedStockCandidate: StockCandidate | null
  preferences: ReviewPreferences
  /** What the service still has to be told, oldest first. */
  outbox: ReviewOutboxEntry[]
  /** In milliseconds. */
  lastSavedAt: number | null
  cloudLoading: boolean
  cloudSyncing: boolean
  /** The text of the last failed call. */
  cloudError: string | null
  /** Whether the same call may succeed later. */
  cloudRetryable: boolean
  /** When each date was last loaded, by its `reviewDateKey`, in milliseconds, also when that failed. */
  hydratedDates: Record<string, number>
  planStageRequested: boolean
}

type PlanPatch = Partial<Pick<BattlePlanItem, 'stance' | 'priceLevel' | 'condition' | 'reason' | 'name' | 'market'>>

/** The changes of one day's records. */
export interface DayActions {
  updateNote(key: NoteKey, text: string): void
  appendNote(key: NoteKey, line: string): void
  /** Removes the lines that are the prefix, or begin with it and a blank. */
  removeNoteLinesByPrefix(key: NoteKey, prefix: string): void

  updateWorkflow(edit: (workflow: ReviewWorkflow) => ReviewWorkflow): void
  toggleMarketCheck(key: string): void
  upsertWatchItem(input: WatchItemInput): void
  upsertWatchItems(inputs: readonly WatchItemInput[]): void
  removeWatchItem(symbol: string): void
  updateWatchItemNote(symbol: string, note: string): void
  removeAllWatchItems(): void
  carryWatchItemsFromDate(date: string): void
  upsertBattlePlanItem(symbol: string, patch: PlanPatch): void
  removeBattlePlanItem(symbol: string): void
  setBattleMemo(text: string): void
  /** Returns the completion's id. */
  completeReview(payload: ReviewSnapshot['payload']): string
  reopenReview(): void
  updateHoldingReview(holdingId: string, patch: Partial<HoldingReview>): void
}

/**
 * A change shows at once. It is stored on this device, and sent to the service in its turn. The actions of a day write
 * into the one that the window shows. Whatever stands outside the window takes them from `onDay`.
 */
export interface ReviewActions extends DayActions {
  /** The fields as if the window showed the day, and the actions that write into it. */
  onDay(day: DayAddress): ReviewFields & DayActions

  open(step?: ReviewStepId): void
  close(): void
  minimize(): void
  setActiveStep(step: ReviewStepId): void
  /** Callers flush pending note edits before, and load the day after it. */
  setReviewDate(date: string): void
  setReviewMarket(market: ReviewMarket): void
  selectSector(kind: ReviewFields['selectedSectorKind'], id: string): void
  selectStock(candidate: StockCandidate | null): void
  consumePlanStageRequest(): void
  updatePreferences(patch: Partial<ReviewPreferences>): void
  /** Resets what the settings offer. The stock step's rules have a reset of their own. */
  resetPreferences(): void
  /** Returns the template's id, or null for a name without text and when there are too many. */
  saveConvergeRuleTemplate(name: string): string | null

  /** Makes a new holding where none has the id. */
  upsertHolding(holding: Partial<Holding> & { id?: string }): void
  updateHolding(id: string, patch: Partial<Holding>): void
  /** The holding can be restored with `updateHolding(id, { deletedAt: null })`. */
  deleteHolding(id: string): void
  addCapital(amount: number, note?: string): void
  deleteCapitalEntry(id: string): void
  setInitialCapital(amount: number): void
  /** Empties the ledger on this device, after the service has cleared it. */
  clearLedgerLocal(): void

  /** Sends what is owed. Resolves to whether nothing is owed any more. */
  replayOutbox(): Promise<boolean>
  /**
   * Sends what is owed and loads a day: the one that the open window shows unless told otherwise, and today's while the
   * window is closed. Resolves to whether that succeeded.
   */
  hydrateFromCloud(day?: DayAddress): Promise<boolean>
  /** Loads only the workflow of an earlier date. */
  hydrateWorkflowDate(date: string): Promise<void>
}

export type ReviewWorkspaceState = ReviewFields & ReviewActions

export const NO_DAYS: MarketDays = {
  notesByDate: {},
  workflowByDate: {},
  holdingReviewsByDate: {},
  sessionsByDate: {},
  snapshotsByDate: {},
}

export function createReviewFields(): ReviewFields {
  const reviewMarket = REVIEW_MARKETS[0]!
  const reviewDate = latestBegunTradeDate(Date.now(), reviewMarket)
  return {
    ...NO_DAYS,
    isOpen: false,
    isMinimized: false,
    activeStep: 'market',
    reviewMarket,
    marketArchive: {},
    reviewDate,
    notesDate: reviewDate,
    holdings: [],
    initialCapital: 0,
    capitalLedger: [],
    selectedSectorKind: 'industry',
    selectedSectorId: '',
    selectedStockSymbol: '',
    selectedStockCandidate: null,
    preferences: DEFAULT_REVIEW_PREFERENCES,
    outbox: [],
    lastSavedAt: null,
    cloudLoading: false,
    cloudSyncing: false,
    cloudError: null,
    cloudRetryable: false,
    hydratedDates: {},
    planStageRequested: false,
  }
}
