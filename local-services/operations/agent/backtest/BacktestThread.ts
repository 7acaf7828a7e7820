import { WorkThread } from '#local-services/http/WorkThread.ts'
import { RUN_TIME_BUDGET_MS } from '#pine/limits.ts'
import type { BacktestReply, BacktestRequest } from './runBacktest.ts'

/** The engine ends a run at its own budget. This leaves time to read the bars. */
const DEADLINE_MS = 3 * RUN_TIME_BUDGET_MS

/** The threads in which the agent runs strategies. Somebody's long ones leave the second to others. */
export class BacktestThread extends WorkThread<BacktestRequest, BacktestReply> {
  constructor() {
    super({ name: 'backtest.thread', beside: import.meta.url, deadlineMs: DEADLINE_MS })
  }
}
