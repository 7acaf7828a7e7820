// The user's saved looks of drawings. They are read ahead, because a new drawing needs them at once.
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { deviceStore } from '#app/platform/browserStores.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { L2_USER_TOOLS } from '#packages/core/storage/storeKeys.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { registerUserStore } from '#state/persistence/userStores.ts'

type Key = (typeof L2_USER_TOOLS)[number]

/** The keys under which an earlier version stored these values, for the whole device. */
const LEGACY_KEYS: Partial<Record<Key, string>> = { 'drawing-style-named-templates': 'ks_drawing_style_templates' }

const log = createLogger('drawingSettings')
const values = create<Partial<Record<Key, unknown>>>(() => ({}))
storeStartsFresh(values)
let loadedIn: NamespaceContext | undefined

registerUserStore(Object.assign(values, { persist: { rehydrate: load } }))
eventBus.on('drawing-style-store-changed', () => void load())

export const drawingSettings = {
  read(key: Key): unknown {
    const legacyKey = LEGACY_KEYS[key]
    return values.getState()[key] ?? (legacyKey && deviceStore.getRecord(legacyKey))
  },

  write(key: Key, value: Record<string, unknown>): void {
    values.setState({ [key]: value })
    // Before the load, this would replace all that the user has saved with one entry.
    if (loadedIn && persistenceManager.isCurrent(loadedIn))
      void persistenceManager.persist(key, value, { intent: 'user' })
  },

  subscribe: (listener: () => void): Release => values.subscribe(() => listener()),
}

async function load(): Promise<void> {
  const context = persistenceManager.captureNamespaceContext()
  try {
    values.setState(await persistenceManager.loadMany(L2_USER_TOOLS, { context, throwOnError: true }), true)
    loadedIn = context
  } catch (error) {
    if (persistenceManager.isCurrent(context)) log.warn('The saved looks of drawings could not be read.', error)
  }
}
