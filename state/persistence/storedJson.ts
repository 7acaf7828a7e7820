/**
 * Small values of the current user that are needed at once, such as a panel's position. They live in the page's
 * key-value store, on the desktop too, and never follow the account to another device.
 */
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { KEY_PREFIX } from './adapters/PageEntries.ts'
import { toJson } from './adapters/WebStorage.ts'
import { describeNamespace } from './namespaces.ts'
import { persistenceManager } from './PersistenceManager.ts'
import { nameOf } from './SyncCopies.ts'

const log = createLogger('storedJson')

/** The result is outside data: the caller checks its shape. */
export function readStoredJson(key: string, fallback?: unknown, namespace?: string): unknown {
  const text = persistenceManager.storage.entries.get(entryNameOf(key, namespace))
  return (text === null ? undefined : parseJson(text)) ?? fallback
}

export function writeStoredJson(key: string, value: unknown, namespace?: string): void {
  try {
    persistenceManager.storage.entries.set(entryNameOf(key, namespace), toJson(value))
  } catch (error) {
    log.warn(`"${key}" could not be stored.`, error)
  }
}

export function removeStoredJson(key: string): void {
  persistenceManager.storage.entries.remove(entryNameOf(key))
}

function entryNameOf(key: string, namespace = describeNamespace(persistenceManager.getNamespace())): string {
  return nameOf(KEY_PREFIX, { namespace, key })
}
