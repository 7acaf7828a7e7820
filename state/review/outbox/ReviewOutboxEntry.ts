import type { CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import type { HoldingReview, NoteKey, ReviewSnapshot } from '#packages/core/review/records/ReviewDay.ts'
import type { ReviewWorkflow } from '#packages/core/review/records/ReviewWorkflow.ts'
import { DEFAULT_REVIEW_MARKET, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'

interface EntryBase {
  /** Names the record. A newer write of the same record takes this one's place. */
  id: string
  /** The write's stamp, in milliseconds. No two writes of a page have the same. */
  ts: number
  /** The service carries out each write once, however often it is sent. */
  writeId: string
  /** The same for all writes of a record that one tab has made since the last one that was answered. */
  series: string
  /** Why the service has refused it for good. It is sent again at the next retry. */
  refusal?: string
}

interface DatedEntry extends EntryBase {
  reviewDate: string
  /** The default market when absent. */
  market?: ReviewMarket
}

export interface NoteEntry extends DatedEntry {
  kind: 'note'
  noteKey: NoteKey
  content: string
  /** The text that the user began with. */
  madeFrom: string
  /** The lines of `madeFrom` that the service may not have. Earlier versions have not stored it. */
  unsure?: string
}

/** `changed` names what this device has changed since its last write that was answered, or that is owed before this. */
export interface WorkflowEntry extends DatedEntry {
  kind: 'workflow'
  workflow: ReviewWorkflow
  changed: string[]
  /** The memo that the user began with, where the memo has changed. Earlier versions have not stored it. */
  memoMadeFrom?: string
  memoUnsure?: string
}

export interface HoldingEntry extends EntryBase {
  kind: 'holding'
  holding: Holding
  changed: string[]
}

interface DeleteHoldingEntry extends EntryBase {
  kind: 'deleteHolding'
  holdingId: string
}

export interface HoldingReviewEntry extends DatedEntry {
  kind: 'holdingReview'
  item: HoldingReview
  changed: string[]
}

export interface CapitalOutboxEntry extends EntryBase {
  kind: 'capital'
  entry: CapitalEntry
  /** A guest has set this initial capital. One that the account has already stays, and this one adds to it. */
  isMoved?: boolean
}

interface DeleteCapitalEntry extends EntryBase {
  kind: 'deleteCapital'
  entryId: string
}

interface CompleteReviewEntry extends DatedEntry {
  kind: 'completeReview'
  clientMutationId: string
  payload: ReviewSnapshot['payload']
}

interface ReopenReviewEntry extends DatedEntry {
  kind: 'reopenReview'
}

/** A write that the service has not answered yet. */
export type ReviewOutboxEntry =
  | NoteEntry
  | WorkflowEntry
  | HoldingEntry
  | DeleteHoldingEntry
  | HoldingReviewEntry
  | CapitalOutboxEntry
  | DeleteCapitalEntry
  | CompleteReviewEntry
  | ReopenReviewEntry

export type EntryKind = ReviewOutboxEntry['kind']

export const LEDGER_OUTBOX_KINDS: ReadonlySet<EntryKind> = new Set<EntryKind>([
  'holding',
  'deleteHolding',
  'capital',
  'deleteCapital',
  'holdingReview',
])

/** Names the records of one date in one market. */
export function reviewDateKey(date: string, market: ReviewMarket = DEFAULT_REVIEW_MARKET): string {
  return market === DEFAULT_REVIEW_MARKET ? date : `${market}:${date}`
}

export const entryIds = {
  note: (date: string, key: NoteKey, market?: ReviewMarket) => `note:${reviewDateKey(date, market)}:${key}`,
  workflow: (date: string, market?: ReviewMarket) => `workflow:${reviewDateKey(date, market)}`,
  holding: (id: string, mutationId: string) => `holding:${id}:${mutationId}`,
  deleteHolding: (id: string) => `deleteHolding:${id}`,
  holdingReview: (date: string, id: string, market?: ReviewMarket) =>
    `holdingReview:${reviewDateKey(date, market)}:${id}`,
  capital: (id: string) => `capital:${id}`,
  deleteCapital: (id: string) => `deleteCapital:${id}`,
  completeReview: (clientMutationId: string) => `completeReview:${clientMutationId}`,
  reopenReview: (date: string, stamp: number, market?: ReviewMarket) =>
    `reopenReview:${reviewDateKey(date, market)}:${stamp}`,
}

export const conflictKeys = {
  holding: (id: string) => `holding:${id}`,
  capital: (id: string) => `capital:${id}`,
  session: (date: string, market?: ReviewMarket) => `session:${reviewDateKey(date, market)}`,
}

/** Writes that share a key must not overtake one another. */
export function conflictKeysOf(entry: ReviewOutboxEntry): string[] {
  switch (entry.kind) {
    case 'holding':
      return [conflictKeys.holding(entry.holding.id)]
    case 'deleteHolding':
      return [conflictKeys.holding(entry.holdingId)]
    case 'holdingReview':
      return [conflictKeys.holding(entry.item.holdingId), entry.id]
    case 'capital':
      return [conflictKeys.capital(entry.entry.id)]
    case 'deleteCapital':
      return [conflictKeys.capital(entry.entryId)]
    case 'note':
    case 'workflow':
      return [entry.id]
    case 'completeReview':
    case 'reopenReview':
      return [conflictKeys.session(entry.reviewDate, entry.market)]
  }
}
