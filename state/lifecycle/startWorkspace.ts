import { provideThemeStorage } from '#app/kit/theme/useThemeStore.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { NamespaceChangedError } from '#state/persistence/namespaces.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { onUserStoresReload, persistenceStateStorage, resetUserStores } from '#state/persistence/userStores.ts'
import { clearAppHistory } from '#state/workspace/appHistory.ts'
import { resetAppStore } from '#state/workspace/AppStore.ts'
import { loadAppStoreFromPersistence } from '#state/workspace/load/loadAppStore.ts'
import { abortSymbolOpen } from '#state/workspace/symbols/openSymbol.ts'
import { followPage } from './followPage.ts'

const log = createLogger('Workspace')

/**
 * Loads the current user's workspace, and from now on exchanges it whenever the user changes. Call it once for each
 * page, before the session starts. The store's `isStoreLoaded` and `hasStoreLoadFailed` tell how a load stands.
 */
export function startWorkspace(): Release {
  const release = releaseAll(
    onUserNamespaceChange(exchangeWorkspace),
    // The theme is not reset with the other stores, so that no third theme flashes between two users' own.
    onUserStoresReload(() => void provideThemeStorage(persistenceStateStorage)),
    followPage(),
  )
  beginWorkspaceLoad()
  return release
}

/** Nothing of the user who left may stay in memory, not even for the time that the next load takes. */
function exchangeWorkspace(): void {
  abortSymbolOpen()
  clearAppHistory()
  persistenceManager.resetAllLocalModificationTracking()
  resetUserStores()
  resetAppStore()
  beginWorkspaceLoad()
}

/** Starts loading the workspace. The outcome shows in the store, and after a failure it can be called again. */
export function beginWorkspaceLoad(): void {
  loadAppStoreFromPersistence().catch((error) => {
    if (!(error instanceof NamespaceChangedError)) log.warn('The workspace could not be loaded.', error)
  })
}
