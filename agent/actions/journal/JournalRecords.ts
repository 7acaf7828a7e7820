import { createStore } from 'zustand/vanilla'
import type { ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isFilledText } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { listOf } from '#packages/core/records/readFields.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { SharedList } from '#state/persistence/SharedList.ts'

const JOURNAL_KEY = 'agent-action-journal'
const MAX_SETTLED = 200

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

const createList = () =>
  new SharedList<JournalRecord>(JOURNAL_KEY, (stored) => listOf(stored).flatMap((value) => readRecord(value) ?? []))
let list = createList()
let release: Release | undefined

/**
 * The records of all kinds of actions, by the actions' ids. They are one list in the user's own storage on this device,
 * which is read once and kept here, so that each card finds its record without waiting.
 */
export const journalRecords = createStore(() => NOTHING)

onStartFresh(() => {
  release?.()
  release = undefined
  list = createList()
  journalRecords.setState(NOTHING)
})

/** Reads the journal of the signed-in user, and follows other tabs and other users from then on. */
export function followJournal(): void {
  release ??= list.subscribe(() => show(list.items))
}

export async function readJournal(): Promise<void> {
  show(await list.refresh())
}

/** Resolves when the record is on disk, and rejects when it can't be. Undefined removes it. */
export async function writeRecord(
  actionId: string,
  record: JournalRecord | undefined,
  context: NamespaceContext,
): Promise<void> {
  const stored = await list.change((records) => {
    const others = records.filter((other) => other.actionId !== actionId)
    return withoutOldest(record ? [...others, record] : others)
  }, context)
  show(stored)
}

/** Changes records of other actions than the one that is at work. The same object again leaves a record as it is. */
export async function changeRecords(
  change: (record: JournalRecord) => JournalRecord,
  context: NamespaceContext,
): Promise<void> {
  const stored = await list.change((records) => {
    const changed = records.map((record) => {
      const next = change(record)
      return next === record ? record : { ...next, savedAt: record.savedAt + 1 }
    })
    return changed.some((record, index) => record !== records[index]) ? changed : records
  }, context)
  show(stored)
}

/** For a record that could not be stored: until a reload, this page knows it all the same. */
export function keepInMemory(record: JournalRecord): void {
  journalRecords.setState(({ records }) => ({ records: new Map(records).set(record.actionId, record) }))
}

/**
 * A card renders again only when its own record has changed. One that is newer than what is stored could not be stored
 * (`keepInMemory`), and stays.
 */
function show(records: readonly JournalRecord[]): void {
  const { records: known } = journalRecords.getState()
  const next = records.map((record): [string, JournalRecord] => {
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

/** Whatever still has something to settle is kept, and of the others the newest. */
function withoutOldest(records: readonly JournalRecord[]): readonly JournalRecord[] {
  const settled = records.filter(isSettled).toSorted((a, b) => b.savedAt - a.savedAt)
  const dropped = new Set(settled.slice(MAX_SETTLED))
  return dropped.size === 0 ? records : records.filter((record) => !dropped.has(record))
}

function isSettled({ entry, intent, unreadable }: JournalRecord): boolean {
  return !intent && !unreadable && (entry?.confirmed === true || entry?.settledElsewhere === true)
}
