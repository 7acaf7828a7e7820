import { isSignedIn } from '#services/auth/credentials.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { registerUserStore } from '#state/persistence/userStores.ts'
import { createReviewWorkspace } from './createReviewWorkspace.ts'

const workspace = createReviewWorkspace({ persistence: persistenceManager, request: apiRequest, isSignedIn })

/**
 * The daily review: its window, the reviews of each market and date, the holdings and the capital ledger. It loads with
 * the first screen that shows any of it, which never waits for the service.
 */
export const useReviewWorkspaceStore = workspace.useStore

const { getState, getInitialState, subscribe } = useReviewWorkspaceStore
registerUserStore({
  getState,
  getInitialState,
  subscribe,
  setState: () => workspace.reset(),
  persist: { rehydrate: () => workspace.storage.read() },
})

/** Clears holdings, capital and recorded days, at the service and here. Nothing is cleared here when the service fails. */
export function clearReviewLedger(): Promise<void> {
  return workspace.clearLedger()
}
