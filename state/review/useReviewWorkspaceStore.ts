import { listen } from '#packages/core/lifetime/listen.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { registerUserStore } from '#state/persistence/userStores.ts'
import { noteFirstSync, useFirstSync } from '#state/sync/firstSync.ts'
import { createReviewWorkspace } from './createReviewWorkspace.ts'
import { noteReviewWindow } from './reviewWindow.ts'
import { REVIEW_STORAGE_KEY } from './storage/reviewKeys.ts'

const workspace = createReviewWorkspace({
  persistence: persistenceManager,
  request: apiRequest,
  isSignedIn,
  onLoadEnd: (isLoaded) => noteFirstSync('holdings', isLoaded ? 'filled' : 'failed'),
})

/**
 * The daily review: its window, the reviews of each market and date, the holdings and the capital ledger. It loads with
 * the first screen that shows any of it, which never waits for the service. A screen calls `hydrateFromCloud` when it
 * opens; from then on the day follows by itself whenever the page or the service returns.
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

subscribe(noteReviewWindow)

eventBus.on('persistence:cloud-written', ({ key }) => {
  if (key === REVIEW_STORAGE_KEY) void workspace.storage.read()
})
eventBus.on('operations:connected', ({ isFirst }) => isFirst || followService())
if (typeof document !== 'undefined') listen(document, 'visibilitychange', () => document.hidden || followService())

/**
 * Whether the ledger may say that it is empty. This device's copy has been read by then, and the service's too unless it is
 * known from before. `LedgerStatus` tells of a failure.
 */
export function useLedgerIsKnown(): boolean {
  const isLoaded = useReviewWorkspaceStore((review) => Object.keys(review.hydratedDates).length > 0)
  return useFirstSync('holdings') === 'filled' && isLoaded
}

/** Clears holdings, capital and recorded days, at the service and here. Nothing is cleared here when the service fails. */
export function clearReviewLedger(): Promise<void> {
  return workspace.clearLedger()
}

/**
 * Resolves when the service knows what was written here a moment ago, or can't be reached. Whoever makes it read the
 * ledger or the day waits for this first.
 */
export async function sendOwedReview(): Promise<void> {
  if (getState().outbox.length > 0) await getState().replayOutbox()
}

/** What is owed is sent by the page's own duty, which loads the day as well. */
function followService(): void {
  const state = getState()
  if (state.outbox.length === 0 && Object.keys(state.hydratedDates).length > 0) void state.hydrateFromCloud()
}
