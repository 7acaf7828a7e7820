import { createStore } from 'zustand/vanilla'
import type { ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFilledText } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { listOf } from '#packages/core/records/readFields.ts'
import { KEY_PREFIX } from '#state/persistence/adapters/PageEntries.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'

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

const NOTHING = { records: new Map<string, JournalRecord>(), isLoaded: false }

const log = createLogger('ActionJournal')

/**
 * The records of all kinds of actions, as one list in the user's own storage on this device. It is read once and kept
 * here, so that each card finds its record without waiting. A change is applied to the list that is stored at that
 * moment, under a lock, so it erases nothing that another tab has written.
 */
export const journalRecords = createStore<{ records: Records; isLoaded: boolean }>(() => NOTHING)

const queue = new SerialQueue()
let loading: { context: NamespaceContext; done: Promise<void> } | undefined
let release: Release | undefined

onStartFresh(() => {
  release?.()
  release = loading = undefined
  journalRecords.setState(NOTHING)
})

/** Reads the journal of the signed-in user, if it hasn't been read yet, and follows other tabs and users from then on. */
export function loadJournal(): Promise<void> {
  const context = persistenceManager.captureNamespaceContext()
  if (loading?.context === context) return loading.done
  release ??= followOthers()
  journalRecords.setState(NOTHING)
  const done = readJournal(context).catch((failure) => {
    log.warn('The journal of the agent could not be read', failure)
    if (loading?.context === context) loading = undefined
  })
  loading = { context, done }
  return done
}

export function readJournal(context: NamespaceContext): Promise<void> {
  return inTurn(async () => show(await readStored(context), context))
}

/** Resolves when the record is on disk, and rejects when it can't be. Undefined removes it. */
export function writeRecord(
  actionId: string,
  record: JournalRecord | undefined,
  context: NamespaceContext,
): Promise<void> {
  return inTurn(async () => {
    const stored = await readStored(context)
    const records = new Map(stored)
    records.delete(actionId)
    if (record) records.set(actionId, record)
    const kept = withoutOldest(records)
    await persistenceManager.persist(JOURNAL_KEY, [...kept.values()], { context, throwOnError: true })
    show(kept, context)
  })
}

/** For a record that could not be stored: until a reload, this page knows it all the same. */
export function keepInMemory(record: JournalRecord): void {
  journalRecords.setState(({ records }) => ({ records: new Map(records).set(record.actionId, record) }))
}

function show(records: Records, context: NamespaceContext): void {
  persistenceManager.assertNamespaceContext(context)
  journalRecords.setState(({ records: known }) => {
    // A card renders again only when its own record has changed.
    const same = [...records].map(([id, record]): [string, JournalRecord] => {
      const before = known.get(id)
      return [id, before?.savedAt === record.savedAt ? before : record]
    })
    return { records: new Map(same), isLoaded: true }
  })
}

async function readStored(context: NamespaceContext): Promise<Records> {
  const stored = await persistenceManager.load(JOURNAL_KEY, { context, throwOnError: true })
  return new Map(listOf(stored).flatMap(readRecord))
}

/** What names no action is dropped. What can't be read stays, because it may be the only trace of a change. */
function readRecord(value: unknown): [string, JournalRecord][] {
  if (!isPlainRecord(value) || !isFilledText(value['actionId'])) return []
  const { actionId, prefix, entry, intent } = value
  const isSound =
    isFilledText(prefix) &&
    (entry === undefined || isEntry(entry)) &&
    (intent === undefined || (isPlainRecord(intent) && isFilledText(intent['operation'])))
  const record = value as unknown as JournalRecord
  return [[actionId, isSound ? record : { ...record, entry: undefined, intent: undefined, unreadable: true }]]
}

function isEntry(value: unknown): boolean {
  return isPlainRecord(value) && isPlainRecord(value['turn']) && isPlainRecord(value['receipt'])
}

/** Whatever still has something to settle is kept, and of the others the newest. */
function withoutOldest(records: Records): Records {
  const settled = [...records.values()].filter(isSettled).toSorted((a, b) => b.savedAt - a.savedAt)
  const dropped = new Set(settled.slice(MAX_SETTLED))
  return dropped.size === 0 ? records : new Map([...records].filter(([, record]) => !dropped.has(record)))
}

function isSettled({ entry, intent, unreadable }: JournalRecord): boolean {
  return !intent && !unreadable && (entry?.confirmed === true || entry?.settledElsewhere === true)
}

function followOthers(): Release {
  const releaseNamespace = onUserNamespaceChange(() => {
    loading = undefined
    journalRecords.setState(NOTHING)
  })
  if (typeof window === 'undefined') return releaseNamespace
  const releaseTabs = listen(window, 'storage', ({ key }: StorageEvent) => {
    if (key !== KEY_PREFIX + persistenceManager.getNamespacedKey(JOURNAL_KEY)) return
    const context = persistenceManager.captureNamespaceContext()
    readJournal(context).catch((failure) => log.warn("Another tab's journal could not be read", failure))
  })
  return () => {
    releaseNamespace()
    releaseTabs()
  }
}

function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  return queue.run(() => withLock(JOURNAL_KEY, work))
}

/** Holds every other tab back until the work is done. */
export function withLock<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const locks = typeof document === 'undefined' ? undefined : navigator.locks
  return locks ? (locks.request(name, work) as Promise<Result>) : work()
}
