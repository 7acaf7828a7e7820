// The records of the operations service's review routes. Every write has an id, and a repeat gets the first answer and
// changes nothing. A record is sent whole, with the names of the parts that this device has changed, as `namesOfChange`
// writes them, so that what other devices have changed stays.
//
// The service joins what several devices have written: notes and the battle memo line by line, watch items and battle
// plans field by field, and everything else by its named parts. Of two changes of one part, the later one to arrive
// stays.
import type { CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import type { HoldingReview, ReviewSession, ReviewSnapshot } from '#packages/core/review/records/ReviewDay.ts'
import type { ReviewWorkflow } from '#packages/core/review/records/ReviewWorkflow.ts'

export const MAX_TRADES_OF_HOLDING = 5000
export const MAX_NOTE_OF_DAY_LENGTH = 50_000

export interface ReviewWrite {
  writeId: string
  /**
   * The same for all writes of a record that one tab has made since the last one that was answered. Another tab may still
   * hold an earlier one, which must change nothing when it arrives after the later one.
   */
  series: string
  /** Grows within a series. */
  ts: number
}

export interface NoteWrite extends ReviewWrite {
  content: string
  /** The text that the user began with. */
  madeFrom: string
  /**
   * The lines of `madeFrom` that may not have been stored, since their own write may not have arrived. Any other line
   * that is missing there was removed by another device. Without this, nothing counts as removed.
   */
  unsure?: string
}

export interface WorkflowWrite extends ReviewWrite {
  workflow: ReviewWorkflow
  /**
   * "watchItems/ID/FIELD" leaves the item's other fields as they are stored. With "id" as the field, the device has added
   * the item. "watchItems/ID" replaces all of it. The same holds for "battlePlanItems".
   */
  changed: string[]
  /** The memo that the user began with. Without it, a changed memo replaces the stored one. */
  memoMadeFrom?: string
  /** As `unsure` of a note. */
  memoUnsure?: string
}

export interface HoldingReviewWrite extends ReviewWrite {
  review: HoldingReview
  changed: string[]
}

export interface HoldingWrite extends ReviewWrite {
  holding: Holding
  changed: string[]
}

export interface CapitalWrite extends ReviewWrite {
  entry: CapitalEntry
  /** An initial capital that a guest had set. Where the account has its own, this one becomes a deposit. */
  isMoved?: boolean
}

export interface CompletionWrite extends ReviewWrite {
  clientMutationId: string
  payload: ReviewSnapshot['payload']
}

export interface Completion {
  session: ReviewSession
  snapshot: ReviewSnapshot
}

export interface LedgerClearing extends ReviewWrite {
  /** By the page's clock, in milliseconds. An initial capital that was set earlier is part of what was cleared. */
  clearedAt: number
}

export interface HoldingVersion {
  revision: number
  /** In milliseconds. */
  createdAt: number
  holding: Holding
}
