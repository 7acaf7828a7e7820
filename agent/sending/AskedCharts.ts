import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'

/** Whether the agent may speak about the chart now. */
export type AgentChartState =
  | { kind: 'live' }
  /** A training drill runs, and the agent is paused. */
  | { kind: 'training' }
  /** Replay is on, but the moment at which it begins isn't chosen yet. */
  | { kind: 'replay_selecting' }
  | { kind: 'replay'; cutoffMs: number; chartIndex: number }
  /** The service can't answer as of an earlier moment. */
  | { kind: 'replay_unsupported' }

/** What sending a question has to know of the charts. `agent/asking/` provides it. */
export interface AskedCharts {
  /**
   * Loads what describes the analyses of the charts, if it is not there yet, and waits a moment for bars that are still
   * loading. Undefined when nothing has to be waited for. It never rejects: a question can do without.
   */
  prepare(): Promise<void> | undefined
  /**
   * The active chart with the bars that the user has chosen for the question. Null when there is no chart to ask about,
   * undefined when the chosen bars can't be used and the question must wait.
   */
  captureContext(): AgentChartContext | null | undefined
  /** The active chart without a choice of bars. */
  captureChartContext(): AgentChartContext | null
  /** The user is choosing bars and hasn't finished. */
  isSelectionPending(): boolean
  /** The active chart's instrument is still being looked up. */
  isIdentityPending(): boolean
  activeChartIndex(): number
  /** The symbol on the active chart, for a question that was prepared for another. */
  activeSymbol(): string | undefined
  /** `supportsReplay` is the service's feature "replayCutoff". */
  chartState(supportsReplay: boolean): AgentChartState
  /** Whether an answer about this context may be used now: during a replay, only one that knows nothing later. */
  isTurnUsable(context: AgentChartContext | null): boolean
}
