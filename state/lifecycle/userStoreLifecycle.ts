import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { isRealWatchlist } from '#state/watchlist/watchlistItems.ts'
import { writeRecoverySnapshot } from '#state/watchlist/watchlistRecovery.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

const log = createLogger('UserStores')

/** Announces that a signed-in user's stores are ready. When another user has come meanwhile, it ends without a word. */
export async function runPostLoginCloudPipeline(context: NamespaceContext): Promise<void> {
  await whenLoadedOrLeft(context)
  if (!persistenceManager.isCurrent(context)) return
  void useAppStore.getState().loadWatchlistFromCloud()
  useAppStore.getState().setCloudSyncDone(true)
  eventBus.emit('auth:user-stores-ready', { namespace: context.namespace ?? '', timestamp: Date.now() })
}

/** Keeps the list of a user who has signed out, to refill it from if the service should ever have none. */
export function backupWatchlistOnLogout(
  namespace: string,
  { watchlist, watchlistGroupAssign }: Pick<AppState, 'watchlist' | 'watchlistGroupAssign'>,
): void {
  if (!isRealWatchlist(watchlist)) return
  writeRecoverySnapshot(namespace, { watchlist, watchlistGroupAssign })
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
