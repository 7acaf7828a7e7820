import { withChange, changeBetween } from '#packages/core/records/partialChange.ts'
import { INITIAL_CAPITAL_ID, toDeposit } from '#packages/core/review/ledger/capital.ts'
import { entryIds, type CapitalOutboxEntry, type ReviewOutboxEntry } from '#state/review/outbox/ReviewOutboxEntry.ts'
import { createReviewFields } from '#state/review/ReviewState.ts'
import {
  readStoredReview,
  REVIEW_RECORD_PLAN,
  toReviewRecord,
  toStoredReview,
  withWorkflowsFor,
  type ReviewRecord,
} from './reviewRecord.ts'
import { applyUnsaved } from './ReviewWorkspaceStorage.ts'

/** A record in its stored form, and what tabs had not written into it yet. */
interface KeptReview {
  stored: unknown
  unsaved: readonly string[]
}

/**
 * Moves everything that a guest has written into the record of an account, with all that the service has still to be told.
 * Returns the stored form. Running it again does no harm.
 */
export function joinGuestReview(guest: KeptReview, account: KeptReview): unknown {
  const blank = toReviewRecord(createReviewFields())
  const open = ({ stored, unsaved }: KeptReview) => unsaved.reduce(applyUnsaved, readStoredReview(stored) ?? blank)
  const moved = withMovedCapital(open(guest))
  const own = open(account)
  if (own === blank) return toStoredReview(moved)

  const { view, preferences, archivedDates, initialCapital } = blank
  const written = { ...moved, view, preferences, archivedDates, initialCapital }
  const change = changeBetween(withWorkflowsFor(written, blank), written, REVIEW_RECORD_PLAN)
  const known = withWorkflowsFor(written, own)
  const joined = change ? (withChange(known, change, REVIEW_RECORD_PLAN) as ReviewRecord) : own
  return toStoredReview(withGuestCapital(joined, moved, own))
}

/** The account may have an initial capital that this device doesn't know, so the service decides what becomes of it. */
function withMovedCapital(guest: ReviewRecord): ReviewRecord {
  return {
    ...guest,
    outbox: guest.outbox.map((entry) => (isInitialCapital(entry) ? { ...entry, isMoved: true } : entry)),
  }
}

/** Where the account has an initial capital, the guest's becomes a deposit, so that the sum of both stays. */
function withGuestCapital(joined: ReviewRecord, guest: ReviewRecord, own: ReviewRecord): ReviewRecord {
  const initial = guest.outbox.find(isInitialCapital)
  const isDone = own.outbox.some(({ writeId }) => writeId === initial?.writeId)
  if (!initial || isDone) return joined
  if (own.initialCapital === 0) return { ...joined, initialCapital: guest.initialCapital }
  const entry = toDeposit(initial.entry)
  const deposit: CapitalOutboxEntry = { ...initial, id: entryIds.capital(entry.id), entry, isMoved: false }
  return {
    ...joined,
    capitalLedger: [entry, ...joined.capitalLedger],
    outbox: joined.outbox.map((other) => (other.writeId === initial.writeId ? deposit : other)),
  }
}

function isInitialCapital(entry: ReviewOutboxEntry): entry is CapitalOutboxEntry {
  return entry.kind === 'capital' && entry.entry.id === INITIAL_CAPITAL_ID
}
