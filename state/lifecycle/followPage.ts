/** What the workspace does when its page is hidden or shown, the service returns, or another tab stores something. */
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fromStoredForm, updateTimeOf } from '#packages/core/storage/storedForm.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { KEY_PREFIX } from '#state/persistence/adapters/PageEntries.ts'
import { joinStoredValues, MADE_LIST_KEYS } from '#state/persistence/madeLists.ts'
import { NamespaceChangedError } from '#state/persistence/namespaces.ts'
import { announceCloudWrite } from '#state/persistence/persistenceEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { refreshUserStores } from '#state/persistence/userStores.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { reloadAppStoreKeys } from '#state/workspace/load/mergeAppStoreFromCloud.ts'
import { APP_STORE_PERSISTED_KEYS } from '#state/workspace/load/persistedFields.ts'
import { syncOnVisibility } from './userStoreLifecycle.ts'

/**
 * A tab writes these lists whole. If it did not follow every change made elsewhere at once, its next edit would delete
 * the entries that it has not seen. Settings wait for the next pull, so that no chart jumps under the user's eyes.
 */
const FOLLOWED_KEYS: ReadonlySet<string> = new Set([
  ...MADE_LIST_KEYS,
  'watchlist',
  'watchlistGroupAssign',
  'watchlistAddedAt',
  'onboarding-storage',
])

const log = createLogger('Workspace')

export function followPage(): Release {
  cloudSync.registerOnVisibleSync(syncOnVisibility)
  const releases = [
    eventBus.on('persistence:cloud-written', ({ key }) => reloadKey(key)),
    eventBus.on('operations:connected', ({ isFirst }) => void (isFirst ? cloudSync.pullIfStale() : cloudSync.resume())),
  ]
  if (typeof document === 'undefined') return releaseAll(...releases)
  return releaseAll(
    ...releases,
    // A phone may end a hidden page without any further event, so hiding counts as leaving.
    listen(document, 'visibilitychange', () => (document.hidden ? flush() : void cloudSync.pullIfStale())),
    listen(window, 'pagehide', () => flush({ isLeaving: true })),
    listen(window, 'online', () => void cloudSync.resume()),
    listen(window, 'storage', followOtherTab),
  )
}

function flush(options?: { isLeaving: boolean }): void {
  persistenceManager.flushPendingWritesSync()
  cloudSync.flushSync(options)
}

function followOtherTab({ key: entryName, newValue }: StorageEvent): void {
  const prefix = KEY_PREFIX + persistenceManager.getNamespacedKey('')
  const key = entryName?.startsWith(prefix) ? entryName.slice(prefix.length) : ''
  if (!FOLLOWED_KEYS.has(key)) return
  if (MADE_LIST_KEYS.has(key)) joinCrossedWrite(key, parseJson(newValue ?? ''))
  announceCloudWrite(key)
}

/**
 * Tabs learn of each other's writes a moment late. When this tab's own list is the stored one as it hears of another's,
 * it has written over that one unseen, and takes in the entries that it lacks.
 */
function joinCrossedWrite(key: string, theirs: unknown): void {
  const stored = persistenceManager.loadShadow(key)
  if (updateTimeOf(stored) !== persistenceManager.getLocalModifiedAt(key)) return
  const joined = joinStoredValues(key, stored, theirs)
  if (joined !== stored) void persistenceManager.persist(key, fromStoredForm(joined), { intent: 'user' })
}

function reloadKey(key: string): void {
  if (!FOLLOWED_KEYS.has(key)) return
  const field = APP_STORE_PERSISTED_KEYS.find((candidate) => candidate === key)
  const reloaded = field ? reloadAppStoreKeys([field]) : refreshUserStores([key])
  reloaded.catch((error) => {
    if (!(error instanceof NamespaceChangedError)) log.warn(`"${key}" could not be read again.`, error)
  })
}
