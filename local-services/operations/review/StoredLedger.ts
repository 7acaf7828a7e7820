import type { JsonPiece } from '#local-services/http/replyInPieces.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { INITIAL_CAPITAL_ID, toDeposit, type CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { replayInSteps } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { joinEntries, withDerivedFields } from '#packages/core/review/ledger/joinHolding.ts'
import type { HoldingVersion } from '#packages/core/wire/review.ts'

const HOLDING = 'reviewHolding'
export const CAPITAL = 'reviewCapital'
/** The days that were recorded from screenshots. They are cleared together with the ledger. */
export const HOLDING_DAY = 'reviewHoldingDay'
const CLEARED = 'reviewCleared'
/** Records whose deletion has arrived before their creation, which a lost answer can cause. They are born deleted. */
const EARLY_DELETION = 'reviewEarlyDeletion'
const MAX_EARLY_DELETIONS = 5000
/** Each version has all entries of its holding, and the page reads all versions at once. */
const MAX_BYTES_OF_VERSIONS = 50 * 1024 * 1024

type StoredCapital = CapitalEntry | { id: string; isDeleted: true }

interface JoinedHolding {
  /** The stored holding that it was joined with, and its document's revision. Undefined for a new one. */
  known: Holding | undefined
  rev: number | undefined
  entries: Holding
}

interface Cleared {
  clearedAt: number
  /** Everything that was ever cleared. A late write to one of these must not bring it back. */
  ids: string[]
}

const field = (name: keyof Holding) => `json_extract(body, '$.${name}')`
const IS_HELD = `${field('quantity')} > 0 AND ${field('status')} IS NOT 'hidden' AND NOT ifnull(${field('deletedAt')}, 0)`

/** Whether the user holds anything that isn't hidden. */
export function hasHoldings(docs: Documents): boolean {
  return docs.isAny(HOLDING, IS_HELD)
}

/** A user's holdings with all their versions, and the movements of their capital. */
export class StoredLedger {
  constructor(
    private readonly docs: Documents,
    private readonly now: () => number,
  ) {}

  /** Joins a holding with the stored one and replays the result, in steps. `saveHolding` takes it if it still holds. */
  *joinInSteps(sent: Holding, changed: readonly string[]): Generator<undefined, JoinedHolding> {
    const known = this.docs.get<Holding>(HOLDING, sent.id)
    yield
    const entries = known ? joinEntries(known.body, sent, changed) : sent
    yield* replayInSteps(entries.trades)
    return { known: known?.body, rev: known?.rev, entries }
  }

  /** Another device may have saved the holding since it was joined. Then that is done again, in one go. */
  saveHolding(sent: Holding, changed: readonly string[], joined: JoinedHolding): Holding {
    this.refuseCleared(sent.id)
    const isCurrent = this.docs.revisionOf(HOLDING, sent.id) === joined.rev
    const known = isCurrent ? joined.known : this.docs.get<Holding>(HOLDING, sent.id)?.body
    if (!known) {
      // Whoever has taken a removal back sends the holding later than the removal, and means it to stay.
      const isRestored = changed.includes('deletedAt')
      const earlier = isRestored ? undefined : this.docs.get<number>(EARLY_DELETION, sent.id)?.body
      const deletedAt = earlier ?? sent.deletedAt
      return this.store(withDerivedFields({ ...sent, deletedAt }))
    }
    return this.store({
      ...withDerivedFields(isCurrent ? joined.entries : joinEntries(known, sent, changed)),
      revision: Math.max(sent.revision ?? 1, (known.revision ?? 0) + 1),
      updatedAt: Math.max(sent.updatedAt, known.updatedAt),
      mutationId: sent.mutationId,
    })
  }

  deleteHolding(id: string): void {
    const known = this.docs.get<Holding>(HOLDING, id)?.body
    const deletedAt = this.now()
    if (!known) this.noteEarlyDeletion(id, deletedAt)
    else if (!known.deletedAt) this.store({ ...known, deletedAt, revision: (known.revision ?? 0) + 1 })
  }

  /** The holding as a write has left it. Where that version is gone, the present one. */
  holdingAt(id: string, revision: number): Holding | undefined {
    const version = this.docs.get<HoldingVersion>(versionsKindOf(id), String(revision))?.body
    return version?.holding ?? this.docs.get<Holding>(HOLDING, id)?.body
  }

  /** As JSON texts, newest first. */
  writeVersions(id: string): Iterable<JsonPiece> {
    return this.writeList(versionsKindOf(id))
  }

  /** As JSON texts, newest first. Deleted holdings are among them. */
  writeHoldings(): Iterable<JsonPiece> {
    return this.writeList(HOLDING)
  }

  /** Oldest first. A ledger may hold thousands of trades, so read it in turns. */
  holdings(): Iterable<Holding> {
    return this.docs.each<Holding>(HOLDING)
  }

  saveCapital(sent: CapitalEntry, { isMoved = false } = {}): void {
    this.refuseCleared(sent.id, sent.ts)
    const hasInitial = isMoved && this.docs.get(CAPITAL, INITIAL_CAPITAL_ID) !== undefined
    const entry = hasInitial ? toDeposit(sent) : sent
    const known = this.docs.get<StoredCapital>(CAPITAL, entry.id)?.body
    if (known ? 'isDeleted' in known : this.docs.get(EARLY_DELETION, entry.id)) return
    this.docs.put<StoredCapital>(CAPITAL, entry.id, entry)
  }

  deleteCapital(id: string): void {
    if (this.docs.revisionOf(CAPITAL, id) === undefined) this.noteEarlyDeletion(id, this.now())
    else this.docs.put<StoredCapital>(CAPITAL, id, { id, isDeleted: true })
  }

  /** As JSON texts, in the order in which they were first stored. */
  *writeCapital(): Generator<JsonPiece> {
    let separator = '['
    for (const entry of this.docs.each<StoredCapital>(CAPITAL)) {
      if ('isDeleted' in entry) continue
      yield separator + JSON.stringify(entry)
      separator = ','
    }
    yield separator === '[' ? '[]' : ']'
  }

  clear(clearedAt: number): void {
    const { docs } = this
    const holdingIds = docs.keys(HOLDING)
    const recordIds = [HOLDING, CAPITAL, EARLY_DELETION].flatMap((kind) => docs.keys(kind))
    const ids = new Set([...(this.cleared()?.ids ?? []), ...recordIds])
    ids.delete(INITIAL_CAPITAL_ID)
    for (const id of holdingIds) docs.keepNewest(versionsKindOf(id), 0)
    for (const kind of [HOLDING, CAPITAL, HOLDING_DAY, EARLY_DELETION]) docs.keepNewest(kind, 0)
    docs.put<Cleared>(CLEARED, CLEARED, { clearedAt, ids: [...ids] })
  }

  /** When the ledger was cleared last, in milliseconds. */
  clearedAt(): number | undefined {
    return this.cleared()?.clearedAt
  }

  /** There is only one initial capital, so it is told apart from the one that was cleared by its time. */
  refuseCleared(id: string, ts = Infinity): void {
    const cleared = this.cleared()
    if (!cleared) return
    const isCleared = id === INITIAL_CAPITAL_ID ? ts <= cleared.clearedAt : cleared.ids.includes(id)
    if (isCleared) throw new Failure('REVIEW_LEDGER_CLEARED')
  }

  private cleared(): Cleared | undefined {
    return this.docs.get<Cleared>(CLEARED, CLEARED)?.body
  }

  private noteEarlyDeletion(id: string, deletedAt: number): void {
    this.docs.put(EARLY_DELETION, id, deletedAt)
    this.docs.keepNewest(EARLY_DELETION, MAX_EARLY_DELETIONS)
  }

  private store(holding: Holding): Holding {
    const { id, revision = 1 } = holding
    // A ledger of thousands of trades is written out once.
    const json = JSON.stringify(holding)
    this.docs.putText(HOLDING, id, json)
    // In a full account a holding can still be made smaller, and its deletion makes room.
    if (this.docs.isFull) {
      if (holding.deletedAt) this.docs.keepNewest(versionsKindOf(id), 0)
      return holding
    }
    const version = JSON.stringify({ revision, createdAt: this.now() } satisfies Omit<HoldingVersion, 'holding'>)
    this.docs.putText(versionsKindOf(id), String(revision), `${version.slice(0, -1)},"holding":${json}}`)
    this.docs.keepNewestBytes(versionsKindOf(id), MAX_BYTES_OF_VERSIONS)
    return holding
  }

  /** The documents go out as they are stored, since parsing thousands of trades would hold up everybody. */
  private *writeList(kind: string): Generator<JsonPiece> {
    let separator = '['
    for (const key of this.docs.keys(kind).toReversed()) {
      const json = this.docs.getText(kind, key)?.json
      // It may have been cleared since the reply began.
      if (!json) continue
      yield separator
      yield json
      separator = ','
    }
    yield separator === '[' ? '[]' : ']'
  }
}

/** Adds another account's initial capital as a deposit, so that the sum of both stays. */
export function joinCapital(docs: Documents, other: Documents, key: string): void {
  const capital = other.get<StoredCapital>(CAPITAL, key)!.body
  if (key !== INITIAL_CAPITAL_ID || 'isDeleted' in capital) return
  const deposit = toDeposit(capital)
  if (docs.revisionOf(CAPITAL, deposit.id) === undefined) docs.put<StoredCapital>(CAPITAL, deposit.id, deposit)
}

function versionsKindOf(holdingId: string): string {
  return `reviewVersion:${holdingId}`
}
