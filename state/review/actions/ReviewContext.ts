import type { StoreApi } from 'zustand'
import type { DayLoader } from '#state/review/loadDay.ts'
import type { CloudWrites } from '#state/review/outbox/CloudWrites.ts'
import type { ReviewOutbox } from '#state/review/outbox/ReviewOutbox.ts'
import type { ReviewWorkspaceState } from '#state/review/ReviewState.ts'

/** What the actions work with. */
export interface ReviewContext {
  store: StoreApi<ReviewWorkspaceState>
  outbox: ReviewOutbox
  cloud: CloudWrites
  days: DayLoader
  /** Undefined once this device's record has been read, else a wait for it. */
  whenRead: () => Promise<void> | undefined
}
