// Stores that are kept whole under one key, for each user. Such a store is made with zustand's `persist` and
// `userStoreOptions`, and handed to `registerUserStore`; `useChartPreferencesStore.ts` is the example. From then on it
// is emptied and read again whenever the user changes.
import type { StoreApi } from 'zustand'
import { createJSONStorage, type StateStorage } from 'zustand/middleware'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { isMissing } from '#packages/core/storage/storedForm.ts'
import type { NamespaceContext } from './namespaces.ts'
import { persistenceManager } from './PersistenceManager.ts'
import { EventBus } from '#services/events/EventBus.ts'

type UserStore<State> = StoreApi<State> & {
  persist: { rehydrate(): Promise<void> | void; getOptions?(): { name?: string } }
}

const log = createLogger('userStores')

const stores: { name?: string; reset(): void; rehydrate(): Promise<void> | void }[] = []
const events = new EventBus<{ reload: undefined }>()
/** For each store's name, the context in which it was last read. */
const hydratedIn = new Map<string, NamespaceContext>()
/** For each store's name, the JSON that it last read or wrote. */
const heldTexts = new Map<string, string | null>()
let memoryOnlyResetDepth = 0
let hasLoaded = false

onStartFresh(() => (hasLoaded = false))

/** Refuses a store's writes until it has been read for the current user, whose record its defaults would replace. */
export const persistenceStateStorage = {
  async getItem(name: string): Promise<string | null> {
    const context = persistenceManager.captureNamespaceContext()
    const text = await readText(name, context)
    hydratedIn.set(name, context)
    heldTexts.set(name, text)
    return text
  },

  async setItem(name: string, text: string): Promise<void> {
    const context = persistenceManager.captureNamespaceContext()
    if (context.namespace === null) return
    if (memoryOnlyResetDepth > 0) return log.debug(`setItem suppressed during memory-only reset: "${name}"`)
    if (hydratedIn.get(name) !== context) {
      return log.debug(`setItem blocked: "${name}" not yet hydrated in namespace "${context.namespace}"`)
    }
    // A change of passing fields alone must not put this tab's copy over another's, nor put off the next push.
    if (heldTexts.get(name) === text) return
    heldTexts.set(name, text)
    const value = parseJson(text)
    if (value === undefined) log.warn(`setItem: JSON.parse failed for key "${name}", persisting raw string`)
    await persistenceManager.persist(name, value === undefined ? text : value, { intent: 'user' })
  },

  removeItem: (name: string): Promise<void> => persistenceManager.remove(name),
} satisfies StateStorage

/** Spread these into the options of `persist`. The name must stand in `storeKeys.ts`. */
export function userStoreOptions<Stored>(name: string) {
  return { name, storage: createJSONStorage<Stored>(() => persistenceStateStorage), skipHydration: true }
}

/** A store whose screen loads late is read at once. */
export function registerUserStore<State>(store: UserStore<State>): void {
  const reset = () => resetInMemoryOnly(() => store.setState(store.getInitialState(), true))
  stores.push({ name: store.persist.getOptions?.().name, reset, rehydrate: () => store.persist.rehydrate() })
  onStartFresh(reset)
  if (hasLoaded) void store.persist.rehydrate()
}

/** Returns every store to its defaults, and leaves what is stored as it is. */
export function resetUserStores(): void {
  for (const store of stores) store.reset()
}

/** Reads every store from the current namespace. A store that cannot be read keeps its state and writes nothing. */
export async function reloadUserStores(): Promise<void> {
  hasLoaded = true
  await Promise.all(stores.map(async (store) => store.rehydrate()))
  events.emit('reload')
}

/** Reads again the stores whose stored value is no longer the one that they hold. The others are not touched. */
export async function refreshUserStores(names: readonly string[] = [...heldTexts.keys()]): Promise<void> {
  const context = persistenceManager.captureNamespaceContext()
  const held = names.filter((name) => hydratedIn.get(name) === context)
  const texts = await Promise.all(held.map((name) => readText(name, context)))
  const changed = held.filter((name, index) => texts[index] !== heldTexts.get(name))
  if (changed.length === 0) return
  await Promise.all(stores.filter(({ name = '' }) => changed.includes(name)).map(async (store) => store.rehydrate()))
  events.emit('reload')
}

export function onUserStoresReload(callback: () => void): Release {
  return events.on('reload', callback)
}

async function readText(name: string, context: NamespaceContext): Promise<string | null> {
  const value = await persistenceManager.load(name, { context, throwOnError: true })
  persistenceManager.assertNamespaceContext(context)
  return isMissing(value) ? null : JSON.stringify(value)
}

function resetInMemoryOnly(reset: () => void): void {
  memoryOnlyResetDepth++
  try {
    reset()
  } finally {
    memoryOnlyResetDepth--
  }
}
