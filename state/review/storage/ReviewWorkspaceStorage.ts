import type { StoreApi } from 'zustand'
import { listen } from '#packages/core/lifetime/listen.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { changeBetween, withChange, type PartialChange } from '#packages/core/records/partialChange.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { createReviewFields, type ReviewFields } from '#state/review/ReviewState.ts'
import { KEY_PREFIX } from '#state/persistence/adapters/PageEntries.ts'
import { NamespaceChangedError, type NamespaceContext } from '#state/persistence/namespaces.ts'
import type { PersistenceManager } from '#state/persistence/PersistenceManager.ts'
import { LAST_WRITER_KEY, OWED_KEY, REVIEW_STORAGE_KEY, UNSAVED_KEY } from './reviewKeys.ts'
import {
  differsFromStored,
  fieldsOfRecord,
  readStoredReview,
  REVIEW_RECORD_PLAN,
  toReviewRecord,
  toStoredReview,
  withDatesOf,
  withWorkflowsFor,
  type ReviewRecord,
} from './reviewRecord.ts'

const LOCK_NAME = 'review-workspace'

/** Writing a large ledger takes some 30 ms, so it waits for a pause. What is unsaved until then is kept apart. */
const WRITE_DELAY_MS = 3000
const LONGEST_WRITE_DELAY_MS = 30_000

/** An entry of unsaved changes, with its name in the page's store. */
interface Leftover {
  name: string
  text: string
}

type Lock = (work: () => Promise<void>) => Promise<void>

const log = createLogger('Review')

/**
 * Keeps the review on this device, for every user separately.
 *
 * All tabs share one record. A tab writes only what it has changed itself into the record as it is stored at that moment,
 * and takes in what the others have changed. What it has not written yet stands in a small entry of its own, which is
 * stored at once, so nothing is lost when the page closes or crashes right after a change.
 */
export class ReviewWorkspaceStorage {
  /** What is stored, as far as this tab knows. Undefined until it has been read for the current user. */
  private base: ReviewRecord | undefined
  private context: NamespaceContext | undefined
  /** What the tab began with, before anything was read. */
  private blank: ReviewRecord
  private readonly tabId = crypto.randomUUID()
  /** Names the last write of this tab. While no other tab has written since, nothing has to be read first. */
  private lastWriteId: string | undefined
  /** Unsaved changes of closed tabs, which the next write takes along. */
  private leftovers: Leftover[] = []
  private readonly timer = new Timer()
  private firstUnwrittenMs = Infinity
  private readonly queue = new SerialQueue()
  private isTakingIn = false
  private reading: Promise<void> | undefined

  constructor(
    private readonly store: StoreApi<ReviewFields>,
    private readonly persistence: PersistenceManager,
    private readonly lock: Lock = lockAcrossTabs,
  ) {
    this.blank = toReviewRecord(store.getState())
    store.subscribe((state, before) => {
      if (!this.isTakingIn && differsFromStored(state, before)) this.noteChange()
    })
    if (typeof document !== 'undefined') {
      listen(document, 'visibilitychange', () => document.hidden && this.timer.isPending && void this.write())
    }
  }

  /** For a change of user: nothing of the one who leaves may stay in memory. */
  reset(): void {
    this.base = undefined
    this.context = undefined
    this.leftovers = []
    this.lastWriteId = undefined
    this.reading = undefined
    this.timer.clear()
    this.takeIn(createReviewFields())
    this.blank = toReviewRecord(this.store.getState())
  }

  /** Reads the record of the current user, or takes in what other tabs have changed since. */
  read(): Promise<void> {
    this.reading = this.queue.run(() => this.readRecord()).catch((error) => reportUnlessLeft('read', error))
    return this.reading
  }

  /** Undefined once the record has been read, else a wait for it. */
  whenRead(): Promise<void> | undefined {
    return this.base ? undefined : this.reading
  }

  /** Resolves when everything up to now is stored, or could not be. */
  async flush(): Promise<void> {
    if (this.timer.isPending) await this.write()
    await this.queue.run(() => {})
  }

  private async readRecord(): Promise<void> {
    const context = this.persistence.captureNamespaceContext()
    const stored = await this.load(context)
    this.persistence.assertNamespaceContext(context)
    if (this.base && this.context === context) return this.takeInOthers(this.base, stored ?? this.base)
    // The record may show another day, and a text that is still being typed would replace that day's own. While the window
    // is closed, what is being typed elsewhere may still be the text of the user who has just left.
    if (this.store.getState().isOpen) flushPendingNoteEdits()
    this.context = context
    this.base = stored ?? toReviewRecord(createReviewFields())
    this.leftovers = this.findLeftovers(context)
    const record = this.leftovers.reduce((current, { text }) => applyUnsaved(current, text), this.base)
    // Somebody may have recorded a trade before the record was there.
    const state = this.store.getState()
    const current = toReviewRecord(state)
    const early = changeBetween(withWorkflowsFor(current, this.blank), current, REVIEW_RECORD_PLAN)
    const joined = early && withChange(withWorkflowsFor(current, record), early, REVIEW_RECORD_PLAN)
    const fields = fieldsOfRecord((joined as ReviewRecord | undefined) ?? record)
    this.takeIn({ ...fields, ...datesOfOpenWindow(state, fields.reviewMarket) })
    if (early || this.leftovers.length > 0) this.noteChange()
  }

  private noteChange(): void {
    const { base, context } = this
    if (!base || !context || !this.persistence.isCurrent(context)) return
    const change = changeBetween(base, toReviewRecord(this.store.getState()), REVIEW_RECORD_PLAN)
    if (!this.keepUnsaved(context, change)) return void this.write()
    // This tab's own entry holds them by now. If the next reload applied both, a line that was changed since would come back.
    this.removeLeftovers(this.leftovers)
    const nowMs = Date.now()
    this.firstUnwrittenMs = Math.min(this.firstUnwrittenMs, nowMs)
    const latestMs = this.firstUnwrittenMs + LONGEST_WRITE_DELAY_MS
    this.timer.start(Math.min(WRITE_DELAY_MS, latestMs - nowMs), () => void this.write())
  }

  private write(): Promise<void> {
    const { context } = this
    this.timer.clear()
    this.firstUnwrittenMs = Infinity
    return this.queue
      .run(() => this.lock(() => (context ? this.writeChanges(context) : Promise.resolve())))
      .catch((error) => reportUnlessLeft('stored', error))
  }

  private async writeChanges(context: NamespaceContext): Promise<void> {
    const { persistence, base, leftovers } = this
    persistence.assertNamespaceContext(context)
    if (!base) return
    const { entries } = persistence.storage
    const own = toReviewRecord(this.store.getState())
    const lastWriter = entries.get(this.entryName(context, LAST_WRITER_KEY))
    let joined = own
    if (!this.lastWriteId || lastWriter !== this.lastWriteId) {
      const stored = (await this.load(context)) ?? base
      const change = changeBetween(base, own, REVIEW_RECORD_PLAN)
      joined = change ? (withChange(stored, change, REVIEW_RECORD_PLAN) as ReviewRecord) : stored
    }
    const isOnlyCopy = context.namespace === persistence.anonymousNamespace
    const stored = toStoredReview(joined, { isOnlyCopy })
    await persistence.persist(REVIEW_STORAGE_KEY, stored, { context, throwOnError: true })
    persistence.assertNamespaceContext(context)
    this.lastWriteId = crypto.randomUUID()
    entries.set(this.entryName(context, LAST_WRITER_KEY), this.lastWriteId)
    this.removeLeftovers(leftovers)
    this.takeInOthers(own, joined)
  }

  /** `known` is what this tab had, and `stored` what has become of it. Parts that are equal keep their identity. */
  private takeInOthers(known: ReviewRecord, stored: ReviewRecord): void {
    const { context } = this
    const seen = known === stored ? known : { ...withDatesOf(known, stored), view: known.view }
    const theirs = changeBetween(known, seen, REVIEW_RECORD_PLAN)
    this.base = theirs ? (withChange(known, theirs, REVIEW_RECORD_PLAN) as ReviewRecord) : known
    if (theirs) {
      // What is still unwritten goes on top of the very objects of the base, so that later comparisons stay short.
      const current = toReviewRecord(this.store.getState())
      const unwritten = changeBetween(known, current, REVIEW_RECORD_PLAN)
      const record = unwritten ? (withChange(this.base, unwritten, REVIEW_RECORD_PLAN) as ReviewRecord) : this.base
      this.takeIn(fieldsOfRecord(record))
    }
    if (context) {
      this.keepUnsaved(context, changeBetween(this.base, toReviewRecord(this.store.getState()), REVIEW_RECORD_PLAN))
    }
  }

  private takeIn(fields: Partial<ReviewFields>): void {
    this.isTakingIn = true
    try {
      this.store.setState(fields)
    } finally {
      this.isTakingIn = false
    }
  }

  /** Returns false when the page's store is full. The record itself may still find room in the database. */
  private keepUnsaved(context: NamespaceContext, change: PartialChange | undefined): boolean {
    const { entries } = this.persistence.storage
    const name = this.entryName(context, UNSAVED_KEY + this.tabId)
    try {
      if (change) entries.set(name, JSON.stringify(change))
      else if (entries.get(name) !== null) entries.remove(name)
      const owedName = this.entryName(context, OWED_KEY)
      const isOwed = this.store.getState().outbox.length > 0
      if (isOwed !== (entries.get(owedName) !== null)) {
        if (isOwed) entries.set(owedName, 'true')
        else entries.remove(owedName)
      }
      return true
    } catch (error) {
      log.warn('Unsaved changes of the review could not be kept apart.', error)
      return false
    }
  }

  private findLeftovers(context: NamespaceContext): Leftover[] {
    const { entries } = this.persistence.storage
    const prefix = this.entryName(context, UNSAVED_KEY)
    return entries
      .names()
      .filter((name) => name.startsWith(prefix))
      .flatMap((name) => {
        const text = entries.get(name)
        return text === null ? [] : { name, text }
      })
  }

  private removeLeftovers(leftovers: readonly Leftover[]): void {
    const { entries } = this.persistence.storage
    for (const { name, text } of leftovers) if (entries.get(name) === text) entries.remove(name)
    this.leftovers = this.leftovers.filter((leftover) => !leftovers.includes(leftover))
  }

  private async load(context: NamespaceContext): Promise<ReviewRecord | undefined> {
    const stored = await this.persistence.load(REVIEW_STORAGE_KEY, { context, throwOnError: true })
    return readStoredReview(stored ?? (await this.moveOldRecord(context)))
  }

  /** Versions from before there were users kept the review as a plain entry. Whoever comes first takes it over. */
  private async moveOldRecord(context: NamespaceContext): Promise<unknown> {
    const { entries } = this.persistence.storage
    const old = parseJson(entries.get(REVIEW_STORAGE_KEY) ?? '')
    if (old === undefined) return undefined
    try {
      await this.persistence.persist(REVIEW_STORAGE_KEY, old, { context, throwOnError: true })
      entries.remove(REVIEW_STORAGE_KEY)
      return old
    } catch {
      return undefined
    }
  }

  private entryName(context: NamespaceContext, key: string): string {
    return KEY_PREFIX + this.persistence.getNamespacedKey(key, context)
  }
}

/**
 * The stored date is the one that was shown last. A window that has been opened before it was read goes on showing the
 * date that the user has chosen, or else the present one of the market that it shows from now on.
 */
function datesOfOpenWindow(
  { isOpen, reviewDate, reviewMarket }: ReviewFields,
  nextMarket = reviewMarket,
): Partial<ReviewFields> {
  if (!isOpen) return {}
  const nowMs = Date.now()
  const showsPresent = reviewDate === latestBegunTradeDate(nowMs, reviewMarket)
  const date = showsPresent ? latestBegunTradeDate(nowMs, nextMarket) : reviewDate
  return { reviewDate: date, notesDate: date }
}

/** The next user's record is read and written by calls of its own. */
function reportUnlessLeft(act: string, error: unknown): void {
  if (!(error instanceof NamespaceChangedError)) log.warn(`The review could not be ${act}.`, error)
}

/** Applies what a tab had kept apart. */
export function applyUnsaved(record: ReviewRecord, text: string): ReviewRecord {
  const change = parseJson(text)
  return isRecord(change) ? (withChange(record, change, REVIEW_RECORD_PLAN) as ReviewRecord) : record
}

/** Keeps another tab from writing between this one's read and write. */
function lockAcrossTabs(work: () => Promise<void>): Promise<void> {
  const locks = typeof document === 'undefined' ? undefined : navigator.locks
  return locks ? locks.request(LOCK_NAME, work) : work()
}
