import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { writeStoredJson } from '#state/persistence/storedJson.ts'
import { isDefaultWatchlist } from '#state/watchlist/watchlistItems.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** Read it with `readStoredJson`. It holds {watchlist, watchlistGroupAssign, savedAt}. */
export const WATCHLIST_RECOVERY_KEY = 'watchlist-recovery'

const log = createLogger('UserStores')

/** Announces that a signed-in user's stores are ready. When another user has come meanwhile, it ends without a word. */
export async function runPostLoginCloudPipeline(context: NamespaceContext): Promise<void> {
  await whenLoadedOrLeft(context)
  if (!persistenceManager.isCurrent(context)) return
  useAppStore.getState().setCloudSyncDone(true)
  eventBus.emit('auth:user-stores-ready', { namespace: context.namespace ?? '', timestamp: Date.now() })
}

/** Keeps the list of a user who has signed out, to refill it from if the service should ever have none. */
export function backupWatchlistOnLogout(
  namespace: string,
  { watchlist, watchlistGroupAssign }: Pick<AppState, 'watchlist' | 'watchlistGroupAssign'>,
): void {
  if (watchlist.length === 0 || isDefaultWatchlist(watchlist)) return
  writeStoredJson(WATCHLIST_RECOVERY_KEY, { watchlist, watchlistGroupAssign, savedAt: Date.now() }, namespace)
  log.info(`[Auth] 自选股快照已备份，共 ${watchlist.length} 条`)
}

/** It watches the flag, not one load, because a load that failed may be tried again from the recovery screen. */
function whenLoadedOrLeft(context: NamespaceContext): Promise<void> {
  return new Promise((resolve) => {
    const check = () => {
      if (persistenceManager.isCurrent(context) && !useAppStore.getState().isStoreLoaded) return
      for (const release of releases) release()
      resolve()
    }
    const releases = [useAppStore.subscribe(check), onUserNamespaceChange(check)]
    check()
  })
}
