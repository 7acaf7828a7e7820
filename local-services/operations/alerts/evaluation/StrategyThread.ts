import { WorkThread } from '#local-services/http/WorkThread.ts'
import { RUN_TIME_BUDGET_MS } from '#pine/limits.ts'
import type { FillsReply, FillsRequest } from './findFills.ts'

/** The engine ends a run at its own budget. This is for one that it cannot end. */
const DEADLINE_MS = 3 * RUN_TIME_BUDGET_MS

/** The thread in which strategies run. */
export class StrategyThread extends WorkThread<FillsRequest, FillsReply> {
  constructor() {
    super({ name: 'fills.thread', beside: import.meta.url, deadlineMs: DEADLINE_MS })
  }
}
