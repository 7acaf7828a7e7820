// Small values of the current user that are needed at once, such as a panel's position. They live in the page's
// key-value store, on the desktop too, and never follow the account to another device.
import { useMemo, useSyncExternalStore } from 'react'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { KEY_PREFIX } from './adapters/PageEntries.ts'
import { toJson } from './adapters/WebStorage.ts'
import { describeNamespace } from './namespaces.ts'
import { persistenceManager } from './PersistenceManager.ts'
import { nameOf } from './SyncCopies.ts'

const log = createLogger('storedJson')
const changes = new Listeners<[]>('stored values', log)

/** The result is outside data: the caller checks its shape. */
export function readStoredJson(key: string, fallback?: unknown, namespace = currentNamespace()): unknown {
  const text = persistenceManager.storage.entries.get(entryNameOf(key, namespace))
  const stored = text === null ? undefined : parseJson(text)
  return persistenceManager.tabCopies.choose({ namespace, key }, stored) ?? fallback
}

export function writeStoredJson(key: string, value: unknown, namespace = currentNamespace()): void {
  try {
    persistenceManager.tabCopies.keep({ namespace, key }, value)
    persistenceManager.storage.entries.set(entryNameOf(key, namespace), toJson(value))
    changes.emit()
  } catch (error) {
    log.warn(`"${key}" could not be stored.`, error)
  }
}

export function removeStoredJson(key: string, namespace?: string): void {
  persistenceManager.storage.entries.remove(entryNameOf(key, namespace))
  changes.emit()
}

/** Reads a value that no other tab sees, and that lasts as long as this one. */
export function readTabJson(key: string): unknown {
  return parseJson(persistenceManager.storage.sessionStore.getItem(entryNameOf(key)) ?? '')
}

export function writeTabJson(key: string, value: unknown): void {
  try {
    persistenceManager.storage.sessionStore.setItem(entryNameOf(key), toJson(value))
  } catch (error) {
    log.warn(`"${key}" could not be kept for this tab.`, error)
  }
}

/** Follows a value through every write in this page and every change of user. `read` checks its shape, and must be stable. */
export function useStoredJson<Value>(key: string, read: (stored: unknown) => Value): Value {
  const text = useSyncExternalStore(onChange, () => persistenceManager.storage.entries.get(entryNameOf(key)))
  return useMemo(() => read(text === null ? undefined : parseJson(text)), [text, read])
}

/**
 * Small values of one kind, each under a name of its own: tabs that write in the same instant keep each other's. A
 * list under one name would lose one of the two, since a tab learns of another's write only a little later.
 */
export class StoredEntries {
  constructor(private readonly key: string) {}

  /** The values are outside data, like those of `readStoredJson`. */
  read(): Map<string, unknown> {
    const prefix = entryNameOf(`${this.key}/`)
    const { entries } = persistenceManager.storage
    const names = entries.names().filter((name) => name.startsWith(prefix))
    return new Map(names.sort().map((name) => [name.slice(prefix.length), parseJson(entries.get(name) ?? '')]))
  }

  put(id: string, value: unknown): void {
    writeStoredJson(`${this.key}/${id}`, value)
  }

  remove(ids: Iterable<string>): void {
    for (const id of ids) removeStoredJson(`${this.key}/${id}`)
  }
}

function onChange(listener: () => void): Release {
  return releaseAll(changes.add(listener), persistenceManager.onNamespaceChange(listener))
}

function currentNamespace(): string {
  return describeNamespace(persistenceManager.getNamespace())
}

function entryNameOf(key: string, namespace = currentNamespace()): string {
  return nameOf(KEY_PREFIX, { namespace, key })
}
