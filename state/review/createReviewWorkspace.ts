import { create, type StoreApi, type UseBoundStore } from 'zustand'
import type { apiRequest } from '#services/http/apiRequest.ts'
import type { PersistenceManager } from '#state/persistence/PersistenceManager.ts'
import { createDayActions } from './actions/dayActions.ts'
import { createLedgerActions } from './actions/ledgerActions.ts'
import type { ReviewContext } from './actions/ReviewContext.ts'
import { createViewActions } from './actions/viewActions.ts'
import { fieldsOnDay } from './fieldsOnDay.ts'
import { DayLoader } from './loadDay.ts'
import { CloudWrites } from './outbox/CloudWrites.ts'
import { createReviewApi } from './outbox/reviewApi.ts'
import { ReviewOutbox } from './outbox/ReviewOutbox.ts'
import { createReviewFields, type ReviewFields, type ReviewWorkspaceState } from './ReviewState.ts'
import { ReviewWorkspaceStorage } from './storage/ReviewWorkspaceStorage.ts'

interface Surroundings {
  persistence: PersistenceManager
  request: typeof apiRequest
  isSignedIn: () => boolean
  onLoadEnd?: (isLoaded: boolean) => void
  /** Lets one tab at a time write. The browser's own lock unless given. */
  lock?: ConstructorParameters<typeof ReviewWorkspaceStorage>[2]
}

export interface ReviewWorkspace {
  useStore: UseBoundStore<StoreApi<ReviewWorkspaceState>>
  storage: ReviewWorkspaceStorage
  outbox: ReviewOutbox
  /** Clears the ledger at the service, once all writes under way have ended, and then here. Rejects when that fails. */
  clearLedger(): Promise<void>
  /** Forgets everything of a user who leaves. What is stored stays. */
  reset(): void
}

/** The review with its storage and its way to the service. A page has one, tests may open several. */
export function createReviewWorkspace({
  persistence,
  request,
  isSignedIn,
  onLoadEnd,
  lock,
}: Surroundings): ReviewWorkspace {
  const useStore = create<ReviewWorkspaceState>()(() => createReviewFields() as ReviewWorkspaceState)
  const fields = useStore as unknown as StoreApi<ReviewFields>
  const api = createReviewApi(request)
  const outbox = new ReviewOutbox(fields, api, isSignedIn)
  const storage = new ReviewWorkspaceStorage(fields, persistence, lock)
  const whenRead = () => storage.whenRead()
  const days = new DayLoader(fields, api, outbox, { canLoad: isSignedIn, whenRead, onEnd: onLoadEnd })
  const cloud = new CloudWrites(outbox)
  const context: ReviewContext = { store: useStore, outbox, cloud, days, whenRead }
  useStore.setState({
    ...createViewActions(context),
    ...createDayActions(context),
    ...createLedgerActions(context),
    replayOutbox: () => outbox.replayOutbox(),
    onDay: (day) => ({ ...fieldsOnDay(useStore.getState(), day), ...createDayActions(context, day) }),
    hydrateFromCloud: (day) => days.hydrateFromCloud(day),
    hydrateWorkflowDate: (date) => days.hydrateWorkflowDate(date),
  })
  return {
    useStore,
    storage,
    outbox,
    async clearLedger() {
      await outbox.settle()
      const ts = outbox.nextStamp()
      const [writeId, series] = [crypto.randomUUID(), crypto.randomUUID()]
      await api.clearLedger({ writeId, series, ts, clearedAt: ts })
      useStore.getState().clearLedgerLocal()
    },
    reset() {
      days.cancel()
      storage.reset()
      outbox.resetReviewSync()
    },
  }
}
