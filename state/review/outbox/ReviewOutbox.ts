import type { StoreApi } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import {
  conflictKeys,
  conflictKeysOf,
  type EntryKind,
  type HoldingEntry,
  type ReviewOutboxEntry,
} from './ReviewOutboxEntry.ts'
import type { ReviewFields } from '#state/review/ReviewState.ts'
import { isRetryableReviewError, parseReviewApiError } from '#state/review/model/reviewErrors.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { ReviewApi } from './reviewApi.ts'
import { sendReviewOutboxEntry } from './sendReviewOutboxEntry.ts'
import { Turns } from './Turns.ts'

/** A write as an action makes it. The outbox adds what identifies it. */
export type NewEntry = ReviewOutboxEntry extends infer Entry
  ? Entry extends ReviewOutboxEntry
    ? Omit<Entry, 'ts' | 'writeId' | 'series'>
    : never
  : never

const LEDGER_CLEARED = 'REVIEW_LEDGER_CLEARED'
const UNAUTHORIZED = [401, 403]
/** The service has understood these and will never accept them. */
const REFUSALS = [400, 404, 409, 413, 415, 422]
const SESSION_KINDS: readonly EntryKind[] = ['completeReview', 'reopenReview']
const DELETIONS: readonly EntryKind[] = ['deleteHolding', 'deleteCapital']

/**
 * The writes that the service has not answered yet. They are stored with the review, so they outlast the page.
 *
 * Every write is sent at once. Writes that share a conflict key take turns, and one that is still owed from earlier goes
 * first, so an older write never arrives after a newer one. What fails stays owed, and a replay sends it again.
 */
export class ReviewOutbox {
  /** Changes with the user. What was begun before changes nothing any more. */
  private generation = 0
  private lastStamp = 0
  private readonly turns = new Turns()
  private replaying: Promise<boolean> | undefined
  private readonly ownSeries = new Set<string>()
  /** For each record, the stamp of its last write that is no longer owed. */
  private readonly settled = new Map<string, number>()

  constructor(
    private readonly store: StoreApi<ReviewFields>,
    private readonly api: ReviewApi,
    /** A guest's writes wait for an account. */
    private readonly canSend: () => boolean,
  ) {
    store.subscribe(({ outbox }, before) => {
      if (outbox !== before.outbox) this.noteSettled(before.outbox, outbox)
    })
  }

  /** For a change of user. It must run before the next user's state is loaded. */
  resetReviewSync(): void {
    this.generation++
    this.replaying = undefined
    this.settled.clear()
  }

  /**
   * A time in milliseconds that no other write of this page has. It is later than what other tabs owe, too: by the clock
   * alone, a deletion here could go before the write there that has made the record.
   */
  nextStamp(): number {
    const lastOwed = this.owed().reduce((last, { ts }) => Math.max(last, ts), 0)
    this.lastStamp = Math.max(Date.now(), this.lastStamp + 1, lastOwed + 1)
    return this.lastStamp
  }

  /** Owes a write to the service and sends it. Nothing local is undone when that fails. */
  write(entry: NewEntry, { ts = this.nextStamp(), writeId = crypto.randomUUID() as string } = {}): void {
    const series = this.ownWriteOf(entry.id)?.series ?? crypto.randomUUID()
    this.ownSeries.add(series)
    const written = { ...entry, ts, writeId, series } as ReviewOutboxEntry
    this.enqueueOutboxEntry(written)
    void this.send(written)
  }

  /** The write of a record that this tab owes. Other tabs may owe further ones. */
  ownWriteOf(id: string): ReviewOutboxEntry | undefined {
    return this.owed().find((entry) => entry.id === id && this.ownSeries.has(entry.series))
  }

  /** The writes of one kind that are owed, oldest first. */
  ofKind<Kind extends EntryKind>(kind: Kind): Extract<ReviewOutboxEntry, { kind: Kind }>[] {
    return this.owed().filter((entry): entry is Extract<ReviewOutboxEntry, { kind: Kind }> => entry.kind === kind)
  }

  /** Whether a record has a write that is owed, or that was answered after the stamp. */
  isPending(recordKey: string, since = Infinity): boolean {
    return (
      (this.settled.get(recordKey) ?? -Infinity) >= since ||
      this.owed().some((entry) => recordKeysOf(entry).includes(recordKey))
    )
  }

  removeById(id: string): void {
    this.setOutbox(this.owed().filter((entry) => entry.id !== id))
  }

  /** Resolves when no write is under way. */
  settle(): Promise<void> {
    return this.turns.ended()
  }

  /** Sends what is owed, oldest first. Resolves to whether nothing is owed any more. */
  replayOutbox(): Promise<boolean> {
    if (this.replaying) return this.replaying
    const replay = this.replay(this.generation).finally(() => {
      if (this.replaying === replay) this.replaying = undefined
    })
    this.replaying = replay
    return replay
  }

  private async send(entry: ReviewOutboxEntry): Promise<void> {
    if (!this.canSend()) return
    const { generation } = this
    const keys = conflictKeysOf(entry)
    try {
      await this.turns.run(keys, async () => {
        const isOlder = (other: ReviewOutboxEntry) => other.ts < entry.ts && !other.refusal && sharesKey(other, keys)
        for (const owed of [...this.owed().filter(isOlder), entry]) await this.deliver(owed, generation)
      })
      if (generation !== this.generation) return
      // What was refused before is still owed, and only its reason tells the user what to correct.
      const refusal = this.owed().find((owed) => owed.refusal)?.refusal
      // The deletion may have made the room for which another write was refused.
      if (refusal && DELETIONS.includes(entry.kind)) return void this.replayOutbox()
      this.store.setState(refusal ? { cloudError: refusal, cloudRetryable: false } : { cloudError: null })
    } catch (error) {
      if (generation !== this.generation || !this.isOwed(entry)) return
      this.store.setState({ cloudError: messageOf(error), cloudRetryable: isRetryable(error) })
    }
  }

  private async replay(generation: number): Promise<boolean> {
    if (!this.canSend()) return this.owed().length === 0
    this.store.setState({ cloudSyncing: true })
    const blocked = new Set<string>()
    let message: string | null = null
    let isAllRetryable = true
    let hasFailed = false
    for (const entry of this.owed().toSorted((a, b) => a.ts - b.ts)) {
      const keys = conflictKeysOf(entry)
      if (keys.some((key) => blocked.has(key)) || (hasFailed && SESSION_KINDS.includes(entry.kind))) continue
      try {
        await this.turns.run(keys, () => this.deliver(entry, generation))
      } catch (error) {
        if (generation !== this.generation) return false
        message ??= messageOf(error)
        isAllRetryable &&= isRetryable(error)
        // What the ledger's rules refuse holds up nothing else.
        if (isRefusedLedgerEntry(entry, error)) continue
        hasFailed = true
        for (const key of keys) blocked.add(key)
        if (isRetryable(error) || UNAUTHORIZED.includes(parseReviewApiError(error).status)) break
      }
      if (generation !== this.generation) return false
    }
    this.store.setState({
      cloudSyncing: false,
      cloudError: message,
      cloudRetryable: message !== null && isAllRetryable,
    })
    return message === null && this.owed().length === 0
  }

  /** Sends one write, unless it has been replaced or answered while it waited for its turn. */
  private async deliver(entry: ReviewOutboxEntry, generation: number): Promise<void> {
    if (generation !== this.generation || !this.isOwed(entry)) return
    try {
      const takeAnswer = await sendReviewOutboxEntry(this.api, this.withLatestHolding(entry))
      if (generation !== this.generation) return
      this.acknowledgeOutboxEntry(entry)
      const isLatest = !this.owed().some((other) =>
        recordKeysOf(other).some((key) => recordKeysOf(entry).includes(key)),
      )
      this.store.setState((state) => takeAnswer?.(state, isLatest) ?? {})
    } catch (error) {
      if (generation !== this.generation) throw error
      const { code, status } = parseReviewApiError(error)
      if (code === LEDGER_CLEARED) return this.dropCleared(entry)
      if (REFUSALS.includes(status)) this.noteRefusal(entry, messageOf(error))
      throw error
    }
  }

  /** What was refused is sent again as the user has corrected it since. */
  private withLatestHolding(entry: ReviewOutboxEntry): ReviewOutboxEntry {
    if (entry.kind !== 'holding' || !entry.refusal) return entry
    const holding = this.store.getState().holdings.find(({ id }) => id === entry.holding.id)
    return holding ? { ...entry, holding } : entry
  }

  /** The acceptance of a newer write settles what was refused before, if it has changed the same again. */
  private acknowledgeOutboxEntry(entry: ReviewOutboxEntry): void {
    const isSettled = (other: ReviewOutboxEntry) =>
      isSameWrite(other, entry) ||
      (other.refusal !== undefined &&
        other.ts < entry.ts &&
        other.kind === 'holding' &&
        entry.kind === 'holding' &&
        other.holding.id === entry.holding.id &&
        other.changed.every((name) => entry.changed.includes(name)))
    this.setOutbox(this.owed().filter((other) => !isSettled(other)))
  }

  private enqueueOutboxEntry(entry: ReviewOutboxEntry): void {
    // A guest may write for months, so there the latest write of a holding stands for all before it.
    const before = this.canSend() || entry.kind !== 'holding' ? [] : this.ofKind('holding')
    const replaced = before.filter(({ holding }) => entry.kind === 'holding' && holding.id === entry.holding.id)
    const others = this.owed().filter((other) => other.id !== entry.id && !replaced.some((own) => own === other))
    this.setOutbox([...others, entry.kind === 'holding' ? withChangesOf(replaced, entry) : entry])
  }

  /** The user has cleared the ledger on another device, and this record with it. */
  private dropCleared(entry: ReviewOutboxEntry): void {
    const keys = recordKeysOf(entry)
    this.store.setState(({ outbox, holdings, capitalLedger }) => ({
      outbox: outbox.filter((other) => !recordKeysOf(other).some((key) => keys.includes(key))),
      holdings: holdings.filter(({ id }) => !keys.includes(conflictKeys.holding(id))),
      capitalLedger: capitalLedger.filter(({ id }) => !keys.includes(conflictKeys.capital(id))),
    }))
    eventBus.emit('store:toast', { type: 'warning', message: t('stateUi.review.ledgerCleared') })
  }

  private noteRefusal(entry: ReviewOutboxEntry, refusal: string): void {
    this.setOutbox(this.owed().map((other) => (isSameWrite(other, entry) ? { ...other, refusal } : other)))
  }

  private noteSettled(before: readonly ReviewOutboxEntry[], after: readonly ReviewOutboxEntry[]): void {
    const kept = new Set(after)
    for (const entry of before) {
      if (kept.has(entry)) continue
      for (const key of recordKeysOf(entry)) this.settled.set(key, this.nextStamp())
    }
  }

  private isOwed(entry: ReviewOutboxEntry): boolean {
    return this.owed().some((other) => isSameWrite(other, entry))
  }

  private owed(): ReviewOutboxEntry[] {
    return this.store.getState().outbox
  }

  private setOutbox(outbox: ReviewOutboxEntry[]): void {
    this.store.setState({ outbox })
  }
}

/** What a write changes. A day load leaves these alone while the write is owed. */
function recordKeysOf(entry: ReviewOutboxEntry): string[] {
  switch (entry.kind) {
    case 'holding':
    case 'deleteHolding':
    case 'capital':
    case 'deleteCapital':
    case 'completeReview':
    case 'reopenReview':
      return conflictKeysOf(entry)
    case 'holdingReview':
    case 'note':
    case 'workflow':
      return [entry.id]
  }
}

function withChangesOf(replaced: readonly HoldingEntry[], entry: HoldingEntry): HoldingEntry {
  const changed = [...replaced.flatMap((own) => own.changed), ...entry.changed]
  return { ...entry, changed: [...new Set(changed)] }
}

function sharesKey(entry: ReviewOutboxEntry, keys: readonly string[]): boolean {
  return conflictKeysOf(entry).some((key) => keys.includes(key))
}

function isSameWrite(a: ReviewOutboxEntry, b: ReviewOutboxEntry): boolean {
  return a.writeId === b.writeId
}

function isRetryable(error: unknown): boolean {
  return isRetryableReviewError(parseReviewApiError(error))
}

function isRefusedLedgerEntry({ kind }: ReviewOutboxEntry, error: unknown): boolean {
  return (kind === 'holding' || kind === 'capital') && REFUSALS.includes(parseReviewApiError(error).status)
}
