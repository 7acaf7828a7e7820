import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { REBUILDABLE_CACHE_KEYS } from '#packages/core/storage/storeKeys.ts'
import { isQuotaFailure, KEY_PREFIX, type PageEntries } from './PageEntries.ts'
import type { StorageAdapter } from './StorageAdapter.ts'

/** An entry with this text says that its value lives in the indexed database, under the same key. */
export const IDB_OVERFLOW_MARKER = '__IDB_OVERFLOW__'
/** An entry with this text is a deletion that an earlier version left unfinished. The key reads as absent. */
export const IDB_DELETE_PENDING_MARKER = '__IDB_DELETE_PENDING__'

/** When a value in the database changes, its entry does not. This one then does, and tells other tabs the entry's name. */
export const OVERFLOW_NEWS_NAME = 'ks_overflow_written'

const BYTES_PER_CHARACTER = 2
const BYTES_PER_MB = 1_048_576
/** In characters. */
const LONGEST_PAGE_TEXT = BYTES_PER_MB / BYTES_PER_CHARACTER
const QUOTA_LIMIT_MB = 5
/** The rest is left to markers and to what others store, such as the session record. */
const USABLE_QUOTA_SHARE = 0.9

const log = createLogger('WebStorage')

/** An operation failed and could not be undone, so the key-value store and the database may disagree. */
export class StorageRollbackError extends AggregateError {
  override readonly name = 'StorageRollbackError'
}

/** A value fits nowhere. Everything that was stored before is still there. */
export class StorageFullError extends Error {
  override readonly name = 'StorageFullError'
}

/**
 * The browser's storage adapter. A value is kept as JSON text in the page's key-value store. When it is too large, or
 * the store is nearly full, it goes to the indexed database and its entry holds a marker.
 *
 * Operations on one key take effect in the order of the calls, although only some of them wait for the database.
 */
export class WebStorage implements StorageAdapter {
  private openedDatabase: StorageAdapter | undefined
  /** For each key, the last operation that has not ended yet. */
  private readonly turns = new Map<string, Promise<unknown>>()

  constructor(
    private readonly entries: PageEntries,
    private readonly openDatabase: () => StorageAdapter,
  ) {}

  get(key: string): Promise<unknown> {
    return this.inTurn(key, () => this.read(key))
  }

  async set(key: string, value: unknown, json = toShortJson(value)): Promise<void> {
    await this.inTurn(key, () => this.write(key, value, json))
  }

  async delete(key: string): Promise<void> {
    await this.inTurn(key, async () => {
      const name = KEY_PREFIX + key
      if (!isMarker(this.entries.get(name))) return this.entries.remove(name)
      await this.database.delete(key)
      if (isMarker(this.entries.get(name))) this.entries.remove(name)
    })
  }

  private get database(): StorageAdapter {
    return (this.openedDatabase ??= this.openDatabase())
  }

  private inTurn(key: string, operation: () => Promise<unknown>): Promise<unknown> {
    const turn = this.turns.get(key)?.then(operation, operation) ?? operation()
    const forget = () => this.turns.get(key) === turn && this.turns.delete(key)
    this.turns.set(key, turn)
    turn.then(forget, forget)
    return turn
  }

  private async read(key: string): Promise<unknown> {
    try {
      const text = this.entries.get(KEY_PREFIX + key)
      if (text === IDB_OVERFLOW_MARKER) {
        log.info(`Key "${key}" stored in IndexedDB (overflow), reading from there`)
        return await this.database.get(key)
      }
      if (!text || text === IDB_DELETE_PENDING_MARKER) return undefined
      const value = parseJson(text)
      if (value === undefined) log.warn(`Key "${key}" holds no JSON and counts as missing.`)
      return value
    } catch (error) {
      log.warn(`Failed to get key "${key}":`, messageOf(error))
      throw error
    }
  }

  private async write(key: string, value: unknown, shortJson: string | undefined): Promise<void> {
    // The manager has usually put a synced value there already.
    if (shortJson !== undefined && this.entries.get(KEY_PREFIX + key) === shortJson) return
    if (shortJson === undefined || !fitsPageStore(shortJson)) {
      log.info(`Key "${key}" exceeds threshold, storing in IndexedDB`)
      if (await this.tryOverflow(key, value, `IndexedDB fallback failed for "${key}", trying localStorage:`)) return
    }
    const json = shortJson ?? toJson(value)
    try {
      this.checkQuota(json.length)
      await this.writeEntry(key, json)
    } catch (error) {
      if (isQuotaFailure(error)) return this.writeWhenFull(key, value, json)
      log.error(`Failed to set key "${key}":`, error)
      throw error
    }
  }

  private async writeWhenFull(key: string, value: unknown, json: string): Promise<void> {
    log.warn(`Storage quota exceeded for key "${key}", falling back to IndexedDB...`)
    if (await this.tryOverflow(key, value, `IndexedDB fallback also failed for "${key}":`)) return
    cleanupOldData(this.entries)
    try {
      await this.writeEntry(key, json)
    } catch (error) {
      log.error(`Failed to store key "${key}" even after cleanup:`, error)
      throw new StorageFullError(`Storage quota exceeded: unable to save "${key}"`, { cause: error })
    }
  }

  private checkQuota(addedCharacters: number): void {
    const usedMb = megabytesOf(this.entries.usedCharacters())
    const addedMb = megabytesOf(addedCharacters)
    if (usedMb + addedMb <= QUOTA_LIMIT_MB * USABLE_QUOTA_SHARE) return
    log.warn(`Storage approaching quota: ${usedMb.toFixed(2)}MB used, attempting to add ${addedMb.toFixed(2)}MB`)
    throw new Error('Storage quota would be exceeded')
  }

  private async tryOverflow(key: string, value: unknown, warning: string): Promise<boolean> {
    try {
      await this.writeOverflow(key, value)
      return true
    } catch (error) {
      log.warn(warning, error)
      if (error instanceof StorageRollbackError) throw error
      return false
    }
  }

  /** The marker is set last, so that a tab closed half-way leaves the previous value readable. */
  private async writeOverflow(key: string, value: unknown): Promise<void> {
    const name = KEY_PREFIX + key
    const previousText = this.entries.get(name)
    // Only a marker that can't be set brings the old value back, which may be of many megabytes.
    const previousValue = previousText === IDB_OVERFLOW_MARKER ? undefined : await this.database.get(key)
    await this.database.set(key, value)

    const text = this.entries.get(name)
    // A synchronous write at page hide, or another tab, has stored a newer value while the database worked.
    if (text !== previousText && text !== null && !isMarker(text)) return this.database.delete(key)
    if (text === IDB_OVERFLOW_MARKER) return tellOtherTabs(this.entries, name)
    try {
      this.entries.set(name, IDB_OVERFLOW_MARKER)
    } catch (error) {
      await rollBack(error, `Failed to commit or fully roll back IndexedDB overflow value for "${key}"`, () =>
        previousValue === undefined ? this.database.delete(key) : this.database.set(key, previousValue),
      )
    }
  }

  /** A value never stays in the database once a text has replaced its marker. */
  private async writeEntry(key: string, json: string): Promise<void> {
    const name = KEY_PREFIX + key
    const previousText = this.entries.get(name)
    this.entries.set(name, json)
    if (!isMarker(previousText)) return
    try {
      await this.database.delete(key)
    } catch (error) {
      await rollBack(error, `Failed to clean IndexedDB overflow or restore marker for "${key}"`, async () =>
        this.entries.set(name, previousText),
      )
    }
  }
}

export function isMarker(text: string | null): text is typeof IDB_OVERFLOW_MARKER | typeof IDB_DELETE_PENDING_MARKER {
  return text === IDB_OVERFLOW_MARKER || text === IDB_DELETE_PENDING_MARKER
}

/** Names the entry whose value another tab has changed. */
export function changedEntryOf({ key, newValue }: Pick<StorageEvent, 'key' | 'newValue'>): unknown {
  return key === OVERFLOW_NEWS_NAME ? fieldsOf(parseJson(newValue ?? ''))['name'] : key
}

/** For a value that changes without its entry. */
export function tellOtherTabs(entries: PageEntries, name: string): void {
  try {
    entries.set(OVERFLOW_NEWS_NAME, JSON.stringify({ name, at: Date.now() }))
  } catch {
    // The value is stored all the same, and other tabs read it at their next pull.
  }
}

export function fitsPageStore(json: string): boolean {
  return json.length <= LONGEST_PAGE_TEXT
}

/** A missing value has no JSON text, and is stored as null. */
export function toJson(value: unknown): string {
  return JSON.stringify(value) ?? 'null'
}

/**
 * Returns undefined for a value whose text would surely not fit the page's store. Writing out many megabytes only to
 * learn their length would hold up the page for longer than storing the value.
 */
export function toShortJson(value: unknown): string | undefined {
  return leastLengthOf(value, LONGEST_PAGE_TEXT) > LONGEST_PAGE_TEXT ? undefined : toJson(value)
}

/** The value's JSON text is at least as long as this. The count ends soon after it has passed `enough`. */
function leastLengthOf(value: unknown, enough: number): number {
  if (typeof value === 'string') return value.length
  if (!isRecord(value)) return 0
  let length = 0
  for (const [name, field] of Array.isArray(value) ? value.entries() : Object.entries(value)) {
    if (typeof name === 'string' && field !== undefined) length += name.length
    length += leastLengthOf(field, enough - length)
    if (length > enough) break
  }
  return length
}

/** Makes room by deleting the caches that can be rebuilt, in every namespace. Nothing that a person made is touched. */
export function cleanupOldData(entries: PageEntries): void {
  for (const name of entries.names()) {
    const isCache = REBUILDABLE_CACHE_KEYS.some((key) => name.endsWith(`:${key}`))
    if (!isCache || isMarker(entries.get(name))) continue
    entries.remove(name)
    log.info(`Cleaned up "${name}"`)
  }
}

function megabytesOf(characters: number): number {
  return (characters * BYTES_PER_CHARACTER) / BYTES_PER_MB
}

/** Always fails: with `failure` when the undo worked, and with both failures when it did not. */
async function rollBack(failure: unknown, message: string, undo: () => Promise<void>): Promise<never> {
  try {
    await undo()
  } catch (undoFailure) {
    throw new StorageRollbackError([failure, undoFailure], message)
  }
  throw failure
}
