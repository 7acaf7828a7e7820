import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { isSyncedKey } from '#packages/core/storage/storeKeys.ts'
import type { PageEntries } from '#state/persistence/adapters/PageEntries.ts'
import { namesOfEntries } from '#packages/core/storage/madeLists.ts'
import { withUpload } from './UnansweredUploads.ts'

interface CloudSyncJournal {
  /** The keys that were changed on this device, and that the service has not confirmed. */
  dirty: string[]
  /** For each key, the newest revision of the service that this device has taken in. */
  bases: Record<string, number>
  /** For each key, the `contentHash` of the value that the service holds at that revision. */
  hashes: Record<string, string>
  /** For each key, the hashes of the values that were pushed since that revision. Any of them may have arrived. */
  sent: Record<string, string[]>
  /** For each key, the `namesOfEntries` of the value that the service holds at that revision. */
  entries: Record<string, string[]>
  /** For each key, those of the values that were pushed since. */
  sentEntries: Record<string, string[]>
  /** The keys whose last change was the user's own. Only these may be pushed with an empty value. */
  clears: string[]
}

type Change = (journal: CloudSyncJournal) => void

/** A value on its way to or from the service. */
interface Exchanged {
  data: unknown
  /** Its `contentHash`. */
  hash: string
}

const log = createLogger('CloudSync')

export function journalStorageKey(namespace: string): string {
  return `kestrune_cloud_sync_v1:${namespace}`
}

/**
 * What the sync knows about one user's keys. It outlasts a reload, and all tabs share it.
 *
 * Every read and every change goes to the record as it is stored at that moment, so no tab can wipe another's entries.
 * A change that cannot be stored stays in force in this tab, and is stored with the next one.
 */
export class SyncJournal {
  private parsed: { text: string | null; journal: CloudSyncJournal } | undefined
  private unwritten: Change[] = []

  constructor(
    readonly namespace: string,
    private readonly entries: PageEntries,
  ) {}

  get dirtyKeys(): string[] {
    return [...this.read().dirty]
  }

  isDirty(key: string): boolean {
    return this.read().dirty.includes(key)
  }

  hasClearIntent(key: string): boolean {
    return this.read().clears.includes(key)
  }

  /** Both are undefined for a key that has never been exchanged. */
  knownOf(key: string): { base: number | undefined; hash: string | undefined } {
    const { bases, hashes } = this.read()
    return { base: bases[key], hash: hashes[key] }
  }

  /** Without `isByUser`, the keys' clear intents stay as they are. */
  markDirty(keys: readonly string[], isByUser?: boolean): void {
    const { dirty, clears } = this.read()
    const isNoted = (key: string) => dirty.includes(key) && (isByUser ?? clears.includes(key)) === clears.includes(key)
    if (keys.every(isNoted) && this.unwritten.length === 0) return
    this.update((journal) => {
      journal.dirty = withKeys(journal.dirty, keys, true)
      if (isByUser !== undefined) journal.clears = withKeys(journal.clears, keys, isByUser)
    })
  }

  markClean(keys: readonly string[]): void {
    if (!keys.some((key) => this.isDirty(key))) return
    this.update((journal) => {
      journal.dirty = withKeys(journal.dirty, keys, false)
      journal.clears = withKeys(journal.clears, keys, false)
    })
  }

  /** The `namesOfEntries` that the service, and this device, have seen of the key. */
  entriesSeen(key: string): { byService: string[]; here: string[] } {
    const { entries, sentEntries } = this.read()
    const byService = entries[key] ?? []
    return { byService, here: [...byService, ...(sentEntries[key] ?? [])] }
  }

  /** Notes what the service holds. A base only grows, whichever tab comes last. */
  noteRevision(key: string, revision: number, { data, hash }: Exchanged): void {
    this.update((journal) => {
      if (revision < (journal.bases[key] ?? 0)) return
      journal.bases[key] = revision
      journal.hashes[key] = hash
      journal.entries[key] = namesOfEntries(key, data)
      delete journal.sent[key]
      delete journal.sentEntries[key]
    })
  }

  /** If the answer is lost, the service may hold either value. A return to the earlier one must then be sent too. */
  noteSent(key: string, { data, hash }: Exchanged): void {
    this.update((journal) => {
      delete journal.hashes[key]
      journal.sent[key] = withUpload(journal.sent[key], hash)
      journal.sentEntries[key] = [...new Set([...(journal.sentEntries[key] ?? []), ...namesOfEntries(key, data)])]
    })
  }

  wasSent(key: string, hash: string): boolean {
    return this.read().sent[key]?.includes(hash) ?? false
  }

  /** For a key whose value at the service is missing, so that any value here counts as changed. */
  forgetHash(key: string): void {
    if (this.knownOf(key).hash !== undefined) this.update((journal) => delete journal.hashes[key])
  }

  private update(change: Change): void {
    const journal = this.read()
    change(journal)
    try {
      const text = JSON.stringify(journal)
      this.entries.set(journalStorageKey(this.namespace), text)
      this.parsed = { text, journal }
      this.unwritten = []
    } catch (error) {
      this.unwritten.push(change)
      log.warn('Cloud sync journal 写入失败:', messageOf(error))
    }
  }

  private read(): CloudSyncJournal {
    const text = this.entries.get(journalStorageKey(this.namespace))
    if (this.parsed?.text === text) return this.parsed.journal
    const journal = parseJournal(text)
    for (const change of this.unwritten) change(journal)
    this.parsed = { text, journal }
    return journal
  }
}

function parseJournal(text: string | null): CloudSyncJournal {
  const stored = text === null ? {} : parseJson(text)
  if (stored === undefined) log.warn('Cloud sync journal 恢复失败:', 'It is no JSON.')
  const { dirty, bases, hashes, sent, entries, sentEntries, clears } = fieldsOf(stored)
  const isText = (value: unknown) => typeof value === 'string'
  const isTextList = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText)
  const keysIn = (list: unknown) => listOf(list).filter(isText).filter(isSyncedKey)
  const valuesIn = <Value>(record: unknown, isValue: (value: unknown) => value is Value) =>
    Object.fromEntries(
      Object.entries(fieldsOf(record)).flatMap(([key, value]) =>
        isSyncedKey(key) && isValue(value) ? [[key, value]] : [],
      ),
    )
  return {
    dirty: keysIn(dirty),
    bases: valuesIn(bases, isFiniteNumber),
    hashes: valuesIn(hashes, isText),
    sent: valuesIn(sent, isTextList),
    entries: valuesIn(entries, isTextList),
    sentEntries: valuesIn(sentEntries, isTextList),
    clears: keysIn(clears),
  }
}

function withKeys(list: readonly string[], keys: readonly string[], isIn: boolean): string[] {
  const others = list.filter((key) => !keys.includes(key))
  return isIn ? [...others, ...keys].sort() : others
}
