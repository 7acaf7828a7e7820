import { tooLarge } from '#local-services/operations/api/Api.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { changeBetween, changeOfNames, withChange, type ChangePlan } from '#packages/core/records/partialChange.ts'
import { joinLines, linesBeyond } from '#packages/core/records/joinLines.ts'
import type {
  HoldingReview,
  NoteKey,
  ReviewSession,
  ReviewSnapshot,
  ReviewWorkspaceDay,
} from '#packages/core/review/records/ReviewDay.ts'
import {
  EMPTY_REVIEW_WORKFLOW,
  joinAddedPlanItem,
  normalizeReviewWorkflow,
  WORKFLOW_PLAN,
  type ReviewWorkflow,
} from '#packages/core/review/records/ReviewWorkflow.ts'
import { isOnlyCarriedOver, joinAddedItem, reviewSymbolKey } from '#packages/core/review/records/watchItems.ts'
import type { Completion, NoteWrite, WorkflowWrite } from '#packages/core/wire/review.ts'

export const DAY = 'reviewDay'
/** Followed by the key of the day. */
const SNAPSHOTS = 'reviewSnapshot:'
/** The texts of so many devices are remembered for each note. */
const MAX_SERIES = 8
/** Of a day without its notes. Each write parses all of it, which holds up everybody. */
const MAX_DAY_BYTES = 2 ** 20

interface StoredNote {
  text: string
  /**
   * What each series of writes has sent last, the newest first. After a lost answer, the stored text holds lines that came
   * from the very tab that writes again, and not from another one.
   */
  series: { id: string; text: string }[]
}

interface StoredDay {
  notes: Partial<Record<NoteKey, StoredNote>>
  workflow?: ReviewWorkflow
  /** For the memo of the workflow, as for a note. */
  memoSeries?: StoredNote['series']
  holdingReviews: HoldingReview[]
  session?: ReviewSession
}

type TextWrite = Omit<NoteWrite, 'writeId' | 'ts'>

/** One date of one review market. */
export interface DayAddress {
  market: string
  date: string
}

const REVIEW_PLAN = { each: 'whole' } as const satisfies ChangePlan

/** A user's reviews, each day of a market as one document, with a snapshot for every completion. */
export class StoredDays {
  constructor(
    private readonly docs: Documents,
    private readonly now: () => number,
  ) {}

  read(address: DayAddress): Omit<ReviewWorkspaceDay, 'holdings' | 'capitalLedger'> {
    const stored = this.docs.get<StoredDay>(DAY, keyOf(address))
    if (!stored) return {}
    const { notes, workflow, holdingReviews, session } = stored.body
    const version = String(session?.currentSnapshotVersion)
    return {
      notes: Object.fromEntries(Object.entries(notes).map(([key, { text }]) => [key, text])),
      workflow,
      holdingReviews,
      session,
      latestSnapshot: this.docs.get<ReviewSnapshot>(snapshotsKindOf(address), version)?.body,
      savedAt: stored.at,
    }
  }

  /** The dates of a market that have a review, oldest first. */
  dates(market: string): string[] {
    const prefix = `${market}:`
    const keys = this.docs.keys(DAY).filter((key) => key.startsWith(prefix))
    return keys.map((key) => key.slice(prefix.length)).toSorted()
  }

  saveNote(address: DayAddress, key: NoteKey, write: TextWrite): void {
    const day = this.open(address)
    const note = this.joinText(day.notes[key] ?? { text: '', series: [] }, write)
    this.save(address, { ...day, notes: { ...day.notes, [key]: note } })
  }

  /** A workflow that takes its completion back makes the day a draft again. */
  saveWorkflow(address: DayAddress, write: Omit<WorkflowWrite, 'writeId' | 'ts'>): void {
    const day = this.open(address)
    const known = day.workflow ?? EMPTY_REVIEW_WORKFLOW
    const { changed, memoMadeFrom: madeFrom, memoUnsure: unsure, series } = write
    const stored = { text: known.battleMemo ?? '', series: day.memoSeries ?? [] }
    const content = write.workflow.battleMemo ?? ''
    const memo = madeFrom === undefined ? undefined : this.joinText(stored, { content, madeFrom, unsure, series })
    const names = new Set(changed)
    const { watchItems, battlePlanItems } = write.workflow
    const sent = {
      ...write.workflow,
      ...(memo && { battleMemo: memo.text || null }),
      watchItems: joinFields(names, 'watchItems', known.watchItems, watchItems, joinAddedItem),
      battlePlanItems: joinFields(names, 'battlePlanItems', known.battlePlanItems, battlePlanItems, joinAddedPlanItem),
    }
    const own = withoutKnownCarriedItems([...names], sent, known)
    const joined = withChange(known, changeOfNames(own, sent), WORKFLOW_PLAN)
    const workflow = normalizeReviewWorkflow(joined)
    const isReopened = changed.includes('completedAt') && workflow.completedAt === null
    const session = day.session && isReopened ? this.toDraft(day.session) : day.session
    this.save(address, { ...day, workflow, memoSeries: memo?.series ?? day.memoSeries, session })
  }

  holdingReview(address: DayAddress, holdingId: string): HoldingReview | undefined {
    return this.open(address).holdingReviews.find((review) => review.holdingId === holdingId)
  }

  saveHoldingReview(address: DayAddress, sent: HoldingReview, changed: readonly string[]): HoldingReview {
    const day = this.open(address)
    const known = day.holdingReviews.find(({ holdingId }) => holdingId === sent.holdingId)
    const review = known ? (withChange(known, changeOfNames(changed, sent), REVIEW_PLAN) as HoldingReview) : sent
    const others = day.holdingReviews.filter((other) => other !== known)
    this.save(address, { ...day, holdingReviews: [...others, review] })
    return review
  }

  complete(address: DayAddress, clientMutationId: string, payload: ReviewSnapshot['payload']): Completion {
    const day = this.open(address)
    const { completedAt } = payload
    const { date: reviewDate } = address
    const version = (day.session?.currentSnapshotVersion ?? 0) + 1
    const session: ReviewSession = {
      id: day.session?.id ?? `session-${reviewDate}`,
      reviewDate,
      status: 'completed',
      completedAt,
      currentSnapshotVersion: version,
      createdAt: day.session?.createdAt ?? completedAt,
      updatedAt: completedAt,
    }
    const id = `snapshot-${clientMutationId}`
    const snapshot = { id, reviewDate, version, clientMutationId, payload, createdAt: completedAt }
    this.docs.put<ReviewSnapshot>(snapshotsKindOf(address), String(version), snapshot)
    this.save(address, { ...day, session })
    return { session, snapshot }
  }

  /** A day that was never completed is a draft already. */
  reopen(address: DayAddress): ReviewSession {
    const day = this.open(address)
    const now = this.now()
    const fresh = { id: `session-${address.date}`, reviewDate: address.date, currentSnapshotVersion: 0, createdAt: now }
    const session = this.toDraft(day.session ?? { ...fresh, status: 'draft', completedAt: null, updatedAt: now })
    this.save(address, { ...day, session })
    return session
  }

  /** Joins what is sent with what other devices have made of the text. */
  private joinText({ text: stored, series }: StoredNote, write: TextWrite): StoredNote {
    const { content, madeFrom, series: id } = write
    const sent = series.find((own) => own.id === id)?.text
    // The device may have read further lines since it sent that text, and the user may have removed them.
    const further = sent === undefined ? [] : linesBeyond(madeFrom, [sent])
    const before = sent === undefined ? madeFrom : [sent, ...further].join('\n')
    const unsure = sent === undefined ? (write.unsure ?? madeFrom) : further.join('\n')
    const others = this.docs.isFull ? [] : series.filter((own) => own.id !== id)
    return {
      text: joinLines(stored, content, before, unsure),
      series: [{ id, text: content }, ...others].slice(0, MAX_SERIES),
    }
  }

  private toDraft(session: ReviewSession): ReviewSession {
    return { ...session, status: 'draft', completedAt: null, updatedAt: this.now() }
  }

  private open(address: DayAddress): StoredDay {
    return this.docs.get<StoredDay>(DAY, keyOf(address))?.body ?? { notes: {}, holdingReviews: [] }
  }

  /** A day that is too large already may become smaller. */
  private save(address: DayAddress, day: StoredDay): void {
    const bytes = bytesWithoutNotes(day)
    if (bytes > MAX_DAY_BYTES && bytes > bytesWithoutNotes(this.open(address))) throw tooLarge(MAX_DAY_BYTES)
    this.docs.put(DAY, keyOf(address), day)
  }
}

/**
 * Adds what another account has written on the same day. Whether the day is completed, and with which snapshots, stays as
 * it is, and so does each choice that the account has made itself.
 */
export function joinDays(docs: Documents, other: Documents, key: string): void {
  const [own, theirs] = [docs, other].map((owner) => owner.get<StoredDay>(DAY, key)!.body) as [StoredDay, StoredDay]
  const notes = { ...theirs.notes, ...own.notes }
  for (const [name, { text }] of Object.entries(theirs.notes) as [NoteKey, StoredNote][]) {
    const note = own.notes[name]
    if (note) notes[name] = { ...note, text: joinLines(note.text, text, '') }
  }
  const reviewed = new Set(own.holdingReviews.map(({ holdingId }) => holdingId))
  const added = theirs.holdingReviews.filter(({ holdingId }) => !reviewed.has(holdingId))
  docs.put<StoredDay>(DAY, key, {
    ...own,
    notes,
    workflow: theirs.workflow ? joinWorkflows(own.workflow, theirs.workflow) : own.workflow,
    holdingReviews: [...own.holdingReviews, ...added],
  })
}

function joinWorkflows(own = EMPTY_REVIEW_WORKFLOW, theirs: ReviewWorkflow): ReviewWorkflow {
  const change = changeBetween(EMPTY_REVIEW_WORKFLOW, own, WORKFLOW_PLAN)
  const joined = change ? (withChange(theirs, change, WORKFLOW_PLAN) as ReviewWorkflow) : theirs
  const battleMemo = joinLines(own.battleMemo ?? '', theirs.battleMemo ?? '', '') || null
  return normalizeReviewWorkflow({ ...joined, battleMemo, completedAt: own.completedAt })
}

/** The kinds under which the snapshots of the account's days are stored. */
export function snapshotKindsOf(docs: Documents): string[] {
  return docs.keys(DAY).map((key) => SNAPSHOTS + key)
}

function keyOf({ market, date }: DayAddress): string {
  return `${market}:${date}`
}

function bytesWithoutNotes({ notes: _notes, ...records }: StoredDay): number {
  return jsonBytes(records)
}

function snapshotsKindOf(address: DayAddress): string {
  return SNAPSHOTS + keyOf(address)
}

/**
 * Where single fields of an item are named, as "watchItems/ID/FIELD", its others stay as they are stored. `names` gets the
 * name of each item that was joined so.
 */
function joinFields<Item extends { id: string }>(
  names: Set<string>,
  list: 'watchItems' | 'battlePlanItems',
  known: readonly Item[],
  sent: readonly Item[],
  joinAdded: (known: Item, added: Item) => Item,
): Item[] {
  return sent.map((item) => {
    const name = `${list}/${item.id}`
    const stored = known.find(({ id }) => id === item.id)
    const fields = Object.keys({ ...stored, ...item }).filter((field) => names.has(`${name}/${field}`))
    if (names.has(name) || fields.length === 0) return item
    names.add(name)
    if (!stored) return item
    const base = fields.includes('id') ? joinAdded(stored, item) : stored
    return { ...base, ...Object.fromEntries(fields.map((field) => [field, item[field as keyof Item]])) }
  })
}

/**
 * A device that could not load the day fills its empty copy with the stocks of the day before. What another device has
 * made of them since stays as it is.
 */
function withoutKnownCarriedItems(
  changed: readonly string[],
  sent: ReviewWorkflow,
  { watchItems }: ReviewWorkflow,
): string[] {
  const known = new Set(watchItems.map(({ symbol }) => reviewSymbolKey(symbol)))
  const carried = sent.watchItems.filter((item) => isOnlyCarriedOver(item) && known.has(reviewSymbolKey(item.symbol)))
  const left = new Set(carried.map(({ id }) => `watchItems/${id}`))
  return changed.filter((name) => !left.has(name))
}
