import { listen } from '#packages/core/lifetime/listen.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { IndexedDatabaseStorage } from './IndexedDatabaseStorage.ts'
import { MemoryKeyValueStore, PageEntries, probeKeyValueStore, type KeyValueStore } from './PageEntries.ts'
import { HostStoreAdapter, MemoryStorageAdapter, type StorageAdapter } from './StorageAdapter.ts'
import { WebStorage } from './WebStorage.ts'

const log = createLogger('PersistenceManager')

/** The places in which a page keeps things. They are chosen once, so that a visit never changes between them. */
export interface PageStorage {
  /** Holds the values. On the desktop it is a `HostStoreAdapter`. */
  adapter: StorageAdapter
  /** The key-value store that all tabs share. */
  entries: PageEntries
  /** The key-value store of this tab alone. */
  sessionStore: KeyValueStore
}

/** `onNothingKept` is called when the browser forbids all storage, and values last only as long as the page. */
export function openPageStorage(onNothingKept: () => void): PageStorage {
  if (typeof window === 'undefined') return createMemoryStorage()
  const pageStore = probeKeyValueStore(() => window.localStorage)
  const entries = new PageEntries(pageStore ?? new MemoryKeyValueStore())
  listen(window, 'storage', (event: StorageEvent) => {
    if (event.storageArea === pageStore) entries.noteChangeElsewhere(event.key, event.newValue)
  })
  return {
    adapter: isDesktopHost()
      ? new HostStoreAdapter()
      : createWebStorageAdapterWithFallback(pageStore && entries, onNothingKept),
    entries,
    sessionStore: probeKeyValueStore(() => window.sessionStorage) ?? new MemoryKeyValueStore(),
  }
}

/** Returns an in-memory storage, for code that runs outside a page. */
export function createMemoryStorage(): PageStorage {
  const entries = new PageEntries(new MemoryKeyValueStore())
  const adapter = new WebStorage(entries, () => new MemoryStorageAdapter())
  return { adapter, entries, sessionStore: new MemoryKeyValueStore() }
}

function createWebStorageAdapterWithFallback(
  entries: PageEntries | undefined,
  onNothingKept: () => void,
): StorageAdapter {
  if (entries) return new WebStorage(entries, () => new IndexedDatabaseStorage())
  log.warn('localStorage not available, falling back to IndexedDB')
  const database = new IndexedDatabaseStorage()
  const chosen: Promise<StorageAdapter> = database.ensureDB().then(
    () => database,
    () => {
      onNothingKept()
      return new MemoryStorageAdapter()
    },
  )
  return {
    get: async (key) => (await chosen).get(key),
    set: async (key, value) => (await chosen).set(key, value),
    delete: async (key) => (await chosen).delete(key),
  }
}
