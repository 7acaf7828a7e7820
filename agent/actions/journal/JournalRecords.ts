import { createStore } from 'zustand/vanilla'
import type { ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFilledText } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { listOf } from '#packages/core/records/readFields.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { SharedList } from '#state/persistence/SharedList.ts'

const JOURNAL_KEY = 'agent-action-journal'
const SETTLED_KEY = 'agent-settled-actions'
const MAX_SETTLED = 200
/** Each action writes the journal three times. With all settled records in it, that took longer than the action itself. */
const MAX_SETTLED_IN_JOURNAL = 20

const log = createLogger('ActionJournal')

/** What has become of an action on this device. */
export interface JournalEntry<Local = unknown> {
  /** As it was when the outcome was recorded, and the service's own once that has the receipt. */
  turn: ActionTurn
  receipt: ActionReceipt
  /** The service has accepted the receipt. */
  confirmed: boolean
  /** What the kind needs to take the outcome back. */
  local?: Local | undefined
  note?: string | undefined
  /** Why the receipt has not arrived. */
  error?: string | undefined
  /** Another device has settled the action first, so this receipt is never sent again. */
  settledElsewhere?: boolean
}

export type JournalOperation = 'apply' | 'undo' | 'cleanup'

/** What an operation was about to do. It stays stored until the outcome takes its place. */
export interface JournalIntent {
  operation: JournalOperation
  intent?: unknown
  local?: unknown
  receipt?: ActionReceipt | undefined
}

export interface JournalRecord {
  /** Names the kind of action. */
  prefix: string
  actionId: string
  /** Rises with each change of the record. */
  savedAt: number
  /** The last known outcome. During an undo it stands beside the intent. */
  entry?: JournalEntry | undefined
  intent?: JournalIntent | undefined
  /** What is stored can't be read. */
  unreadable?: true
}

type Records = ReadonlyMap<string, JournalRecord>

const NOTHING: { records: Records } = { records: new Map() }

const createList = (key: string) =>
  new SharedList<JournalRecord>(key, (stored) => listOf(stored).flatMap((value) => readRecord(value) ?? []))
/** An action that is taken up again comes back into the journal, where its record stands for the settled one. */
let [journal, settled] = [createList(JOURNAL_KEY), createList(SETTLED_KEY)]
let release: Release | undefined

/**
 * The records of all kinds of actions, by the actions' ids. They lie in the user's own storage on this device, are read
 * once and kept here, so that each card finds its record without waiting.
 */
export const journalRecords = createStore(() => NOTHING)

onStartFresh(() => {
  release?.()
  release = undefined
  ;[journal, settled] = [createList(JOURNAL_KEY), createList(SETTLED_KEY)]
  journalRecords.setState(NOTHING)
})

/** Reads the journal of the signed-in user, and follows other tabs and other users from then on. */
export function followJournal(): void {
  release ??= releaseAll(journal.subscribe(show), settled.subscribe(show))
}

export async function readJournal(): Promise<void> {
  await Promise.all([journal.refresh(), settled.refresh()])
  show()
}

/** Resolves when the record is on disk, and rejects when it can't be. Undefined removes it. */
export async function writeRecord(
  actionId: string,
  record: JournalRecord | undefined,
  context: NamespaceContext,
): Promise<void> {
  const stored = await journal.change((records) => {
    const others = records.filter((other) => other.actionId !== actionId)
    return withoutOldest(record ? [...others, record] : others)
  }, context)
  if (!record) await settled.change((records) => withoutActions(records, new Set([actionId])), context)
  else if (stored.filter(isSettled).length > MAX_SETTLED_IN_JOURNAL) await moveSettled(context)
  show()
}

/** In this order a page that closes meanwhile leaves a record twice, never not at all. */
async function moveSettled(context: NamespaceContext): Promise<void> {
  const moved = new Map(journal.items.filter(isSettled).map((record) => [record.actionId, record]))
  try {
    await settled.change((records) => withoutOldest([...withoutActions(records, moved), ...moved.values()]), context)
    // Another tab may have taken one of them up again.
    const isMoved = ({ actionId, savedAt }: JournalRecord) => moved.get(actionId)?.savedAt === savedAt
    await journal.change((records) => records.filter((record) => !isMoved(record)), context)
  } catch (failure) {
    log.warn('The settled actions stay in the journal', failure)
  }
}

/** Changes records of other actions than the one that is at work. The same object again leaves a record as it is. */
export async function changeRecords(
  change: (record: JournalRecord) => JournalRecord,
  context: NamespaceContext,
): Promise<void> {
  const changeAll = (records: readonly JournalRecord[]) => {
    const changed = records.map((record) => {
      const next = change(record)
      return next === record ? record : { ...next, savedAt: record.savedAt + 1 }
    })
    return changed.some((record, index) => record !== records[index]) ? changed : records
  }
  await settled.change(changeAll, context)
  await journal.change(changeAll, context)
  show()
}

/** For a record that could not be stored: until a reload, this page knows it all the same. */
export function keepInMemory(record: JournalRecord): void {
  journalRecords.setState(({ records }) => ({ records: new Map(records).set(record.actionId, record) }))
}

/**
 * A card renders again only when its own record has changed. One that is newer than what is stored could not be stored
 * (`keepInMemory`), and stays.
 */
function show(): void {
  const { records: known } = journalRecords.getState()
  const open = new Set(journal.items.map(({ actionId }) => actionId))
  const next = [...withoutActions(settled.items, open), ...journal.items].map((record): [string, JournalRecord] => {
    const before = known.get(record.actionId)
    return [record.actionId, before && before.savedAt >= record.savedAt ? before : record]
  })
  journalRecords.setState({ records: new Map(next) })
}

/** What names no action is dropped. What can't be read stays, because it may be the only trace of a change. */
function readRecord(value: unknown): JournalRecord | undefined {
  if (!isPlainRecord(value) || !isFilledText(value['actionId'])) return undefined
  const { prefix, entry, intent } = value
  const isSound =
    isFilledText(prefix) &&
    (entry === undefined || isEntry(entry)) &&
    (intent === undefined || (isPlainRecord(intent) && isFilledText(intent['operation'])))
  const record = value as unknown as JournalRecord
  return isSound ? record : { ...record, entry: undefined, intent: undefined, unreadable: true }
}

function isEntry(value: unknown): boolean {
  return isPlainRecord(value) && isPlainRecord(value['turn']) && isPlainRecord(value['receipt'])
}

/** The same list again when it has none of them. */
function withoutActions(
  records: readonly JournalRecord[],
  ids: { has(actionId: string): boolean },
): readonly JournalRecord[] {
  return records.some(({ actionId }) => ids.has(actionId))
    ? records.filter(({ actionId }) => !ids.has(actionId))
    : records
}

/** Whatever still has something to settle is kept, and of the others the newest. */
function withoutOldest(records: readonly JournalRecord[]): readonly JournalRecord[] {
  const settled = records.filter(isSettled).toSorted((a, b) => b.savedAt - a.savedAt)
  const dropped = new Set(settled.slice(MAX_SETTLED))
  return dropped.size === 0 ? records : records.filter((record) => !dropped.has(record))
}

function isSettled({ entry, intent, unreadable }: JournalRecord): boolean {
  return !intent && !unreadable && (entry?.confirmed === true || entry?.settledElsewhere === true)
}
