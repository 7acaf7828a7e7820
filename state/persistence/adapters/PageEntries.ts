import { createLogger } from '#packages/core/logging/createLogger.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

/** Every entry that persistence writes into the page's key-value store begins with this. */
export const KEY_PREFIX = 'kestrune_'

const PROBE_NAME = '__kestrune_ls_test__'

const log = createLogger('PageEntries')

/** What is used of the page's key-value store and of the tab's session store. */
export type KeyValueStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>

/**
 * The page's key-value store, with a running total of the characters under `KEY_PREFIX`. Counting them on every write
 * would read megabytes to save a few bytes, so they are counted once and the total is kept up to date from then on.
 */
export class PageEntries {
  private sizes: Map<string, number> | undefined
  private total = 0
  private readonly changedElsewhere = new Listeners<[name: string, text: string | null]>('entry', log)

  constructor(private readonly store: KeyValueStore) {}

  get(name: string): string | null {
    return this.store.getItem(name)
  }

  set(name: string, text: string): void {
    this.store.setItem(name, text)
    this.noteChange(name, text)
  }

  remove(name: string): void {
    this.store.removeItem(name)
    this.noteChange(name, null)
  }

  /** Returns the names under `KEY_PREFIX`, of every namespace. */
  names(): string[] {
    const names = Array.from({ length: this.store.length }, (_, index) => this.store.key(index) ?? '')
    return names.filter((name) => name.startsWith(KEY_PREFIX))
  }

  usedCharacters(): number {
    if (!this.sizes) {
      this.sizes = new Map()
      this.total = 0
      for (const name of this.names()) this.noteChange(name, this.get(name))
    }
    return this.total
  }

  /** Takes the fields of another tab's "storage" event. Its name is null when the whole store was cleared. */
  noteChangeElsewhere(name: string | null, text: string | null): void {
    this.noteChange(name, text)
    if (name !== null) this.changedElsewhere.emit(name, text)
  }

  /** Calls back for every entry that another tab or window has written, or removed. */
  onChangeElsewhere(listener: (name: string, text: string | null) => void): Release {
    return this.changedElsewhere.add(listener)
  }

  private noteChange(name: string | null, text: string | null): void {
    if (name === null) this.sizes = undefined
    if (!this.sizes || !name?.startsWith(KEY_PREFIX)) return
    const size = text === null ? 0 : name.length + text.length
    this.total += size - (this.sizes.get(name) ?? 0)
    this.sizes.set(name, size)
  }
}

/** Stands in for a store that the browser forbids, and for the page's stores outside a page. */
export class MemoryKeyValueStore implements KeyValueStore {
  protected readonly texts = new Map<string, string>()

  get length(): number {
    return this.texts.size
  }

  key(index: number): string | null {
    return [...this.texts.keys()][index] ?? null
  }

  getItem(name: string): string | null {
    return this.texts.get(name) ?? null
  }

  setItem(name: string, text: string): void {
    this.texts.set(name, text)
  }

  removeItem(name: string): void {
    this.texts.delete(name)
  }
}

/** Returns the store when it can be used. Where the browser forbids it, even asking for it throws. */
export function probeKeyValueStore(open: () => KeyValueStore): KeyValueStore | undefined {
  let store: KeyValueStore | undefined
  try {
    store = open()
    store.setItem(PROBE_NAME, 'test')
    store.removeItem(PROBE_NAME)
    return store
  } catch (error) {
    // A store that is merely full holds the user's workspace. Going elsewhere would hide all of it.
    return store && isQuotaFailure(error) && store.length > 0 ? store : undefined
  }
}

/** Browsers word this failure differently, and one names only its code, 22. */
export function isQuotaFailure(error: unknown): boolean {
  return /quota|exceed|full|22/i.test(String(error))
}
