import { onTestFinished, vi } from 'vitest'
import type { DesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { MemoryKeyValueStore, PageEntries } from './adapters/PageEntries.ts'
import { HostStoreAdapter, MemoryStorageAdapter, type StorageAdapter } from './adapters/StorageAdapter.ts'
import { WebStorage } from './adapters/WebStorage.ts'
import type { PersistenceWarning } from './persistenceEvents.ts'

/** The JSON text of this value is too long for the key-value store. */
export const LARGE_TEXT = 'x'.repeat(600_000)

class TestKeyValueStore extends MemoryKeyValueStore {
  private capacity = Infinity

  override setItem(name: string, text: string): void {
    const growth = text.length - (this.getItem(name)?.length ?? -name.length)
    if (this.size() + growth > this.capacity) throw new DOMException('No room', 'QuotaExceededError')
    super.setItem(name, text)
  }

  /** From now on the store holds no more characters than it does now. */
  fill(): void {
    this.capacity = this.size()
  }

  contents(): Record<string, string> {
    return Object.fromEntries(this.texts)
  }

  private size(): number {
    return [...this.texts].reduce((sum, [name, text]) => sum + name.length + text.length, 0)
  }
}

/** Values behind an asynchronous door: the indexed database, or the desktop host's file. */
class TestDatabase extends MemoryStorageAdapter {
  /** Runs before each operation. It may wait, or throw. */
  before: (operation: keyof StorageAdapter, key: string) => unknown = () => {}

  override async get(key: string) {
    await this.before('get', key)
    return super.get(key)
  }

  override async set(key: string, value: unknown) {
    await this.before('set', key)
    return super.set(key, value)
  }

  override async delete(key: string) {
    await this.before('delete', key)
    return super.delete(key)
  }

  takeAway(): void {
    this.before = () => Promise.reject(new Error('The database is gone.'))
  }

  /** Holds back every write until the returned function is called. */
  holdWrites(): () => void {
    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    this.before = (operation) => operation === 'set' && released
    return release
  }
}

/** A browser or a desktop whose storage outlasts the pages that are opened on it. */
export class TestDevice {
  readonly pageStore = new TestKeyValueStore()
  readonly database = new TestDatabase()
  private readonly tabs: PageEntries[] = []

  constructor(private readonly kind: 'browser' | 'desktop' = 'browser') {}

  /** Passing the session store of an earlier page makes this one a reload of that tab. */
  openTab(sessionStore = new MemoryKeyValueStore()) {
    const { pageStore, tabs } = this
    const tellOthers = (name: string, text: string | null) =>
      queueMicrotask(() => tabs.filter((tab) => tab !== entries).forEach((tab) => tab.noteChangeElsewhere(name, text)))
    const entries: PageEntries = new PageEntries({
      get length() {
        return pageStore.length
      },
      key: (index) => pageStore.key(index),
      getItem: (name) => pageStore.getItem(name),
      setItem(name, text) {
        pageStore.setItem(name, text)
        tellOthers(name, text)
      },
      removeItem(name) {
        pageStore.removeItem(name)
        tellOthers(name, null)
      },
    })
    tabs.push(entries)
    const answer = (reply: Promise<unknown>) => reply.catch((failure) => ({ error: String(failure) }))
    const confirm = (write: Promise<void>) => answer(write.then(() => true)) as Promise<boolean>
    const bridge: DesktopBridge = {
      storeGet: (key) => answer(this.database.get(key)),
      storeSet: (key, value) => confirm(this.database.set(key, value)),
      storeDelete: (key) => confirm(this.database.delete(key)),
    }
    const adapter =
      this.kind === 'desktop' ? new HostStoreAdapter(() => bridge) : new WebStorage(entries, () => this.database)
    return { adapter, entries, sessionStore }
  }

  recordUser(id: string | null): void {
    const state = { token: null, isLoggedIn: id !== null, user: id === null ? null : { id, username: id } }
    this.pageStore.setItem('auth-storage', JSON.stringify({ state }))
  }

  /** Writes entries of a namespace as a browser keeps them. */
  seed(namespace: string, values: Record<string, unknown>): void {
    for (const [key, value] of Object.entries(values)) {
      this.pageStore.setItem(`kestrune_${namespace}:${key}`, JSON.stringify(value))
    }
  }

  textOf(namespace: string, key: string): string | null {
    return this.pageStore.getItem(`kestrune_${namespace}:${key}`)
  }
}

export function collectWarnings(): PersistenceWarning[] {
  const warnings: PersistenceWarning[] = []
  onTestFinished(eventBus.on('persistence:migration-warning', (warning) => warnings.push(warning)))
  return warnings
}

/** For tests whose failures are meant, and are logged. */
export function muteLog(): void {
  for (const level of ['warn', 'error'] as const) {
    const spy = vi.spyOn(console, level).mockImplementation(() => {})
    onTestFinished(() => spy.mockRestore())
  }
}

export function fakeClock(): void {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
}
