import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { changesBetween } from '#state/persistence/recordChanges.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'

/** The context whose workspace the store holds, or undefined while it holds only defaults. */
let loadedContext: NamespaceContext | undefined
const excludedKeys = new Set<string>()

onStartFresh(() => {
  loadedContext = undefined
  excludedKeys.clear()
})

/**
 * Stores one field of the workspace store for the current user. Until their workspace has loaded it writes nothing,
 * because the value would be a default, or the last user's. A chart window stores only what differs from the previous
 * record: its user may just have changed the rest in the main window.
 */
export function persistAppStoreKey(key: string, value: unknown, previous?: unknown): void {
  if (!acceptsWrites() || excludedKeys.has(key)) return
  const options = { intent: 'user' }
  if (isDetachedChartWindow() && isPlainRecord(value) && isPlainRecord(previous))
    void persistenceManager.persistEntries(key, changesBetween(previous, value), options)
  else void persistenceManager.persist(key, value, options)
}

/** Only this tab shows the value, also after a reload. The other tabs and devices keep theirs. */
export function keepAppStoreKeyForTab(key: string, value: unknown): void {
  if (acceptsWrites() && !excludedKeys.has(key)) persistenceManager.keepForTab(key, value)
}

/** Until the release, this page keeps these fields to itself, as a chart tab does with its instrument and timeframe. */
export function excludeFromPersistence(...keys: string[]): Release {
  const added = keys.filter((key) => !excludedKeys.has(key))
  for (const key of added) excludedKeys.add(key)
  return () => added.forEach((key) => excludedKeys.delete(key))
}

export function isExcludedFromPersistence(key: string): boolean {
  return excludedKeys.has(key)
}

export function acceptsWrites(): boolean {
  return loadedContext === persistenceManager.captureNamespaceContext()
}

export function acceptWritesIn(context: NamespaceContext): void {
  loadedContext = context
}

export function refuseWritesUntilLoaded(): void {
  loadedContext = undefined
}
