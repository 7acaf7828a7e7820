// How the script studio and the agent put a result on a chart. A command with a request is answered with a receipt.
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { PineDiagnostic } from '#packages/core/scripts/PineScriptResult.ts'
import type { ScriptChartOutput } from '#packages/core/scripts/ScriptChartOutput.ts'
import type { BacktestExecutionArtifacts } from '#packages/core/scripts/ScriptOutputBatch.ts'
import type { BacktestStatistics } from '#pine/backtest/BacktestResult.ts'
import type { SeriesKnowledge } from './chartSeriesKnowledge.ts'

export type ScriptRunOutput = Partial<ScriptChartOutput> & { executionArtifacts?: BacktestExecutionArtifacts }

interface ScriptTarget {
  chartId: string
}

export type ScriptRejection =
  | 'chart_unavailable'
  | 'target_mismatch'
  | 'source_mismatch'
  | 'identity_changed'
  | 'run_stale'
  | 'request_conflict'
  | 'output_superseded'
  | 'invalid_output'

export interface ScriptApplyReceipt {
  requestId: string
  chartId: string
  /** When the output is cleared, this is the hash of the output that was on the chart. */
  sourceHash: string | null
  operation: 'apply' | 'clear'
  state: 'applied' | 'cleared' | 'rejected' | 'failed'
  errorCode?: ScriptRejection | 'chart_apply_failed' | 'chart_clear_failed'
}

export interface ScriptApplyRequest {
  requestId: string
  /** The SHA-256 of the source, in lower-case hexadecimal digits. */
  sourceHash: string
  sourceCode: string
  scriptId: string | null
  identity: { isLoggedIn: boolean; userId: string | null }
  target: ScriptTarget
  /** False once a later run has taken this one's place. */
  isCurrent: () => boolean
  reply: (receipt: ScriptApplyReceipt) => void
}

export interface ScriptResultCommand {
  chartIndex: number
  request?: ScriptApplyRequest
  output: ScriptRunOutput
  script?: { kind?: string; title?: string }
  /** The `chartSeriesKnowledge` when the script ran. */
  sourceKnowledge: SeriesKnowledge | null
}

export interface ScriptClearCommand {
  chartIndex: number
  request?: {
    requestId: string
    chartId: string
    /** The request whose output is meant. Any other output stays. */
    expectedAppliedRequestId?: string
    reply: (receipt: ScriptApplyReceipt) => void
  }
}

export interface ExecutionArtifactsCommand {
  chartIndex: number
  /** One without artifacts clears them. Artifacts are taken only with `target` and `isCurrent`. */
  output: ScriptRunOutput
  target?: ScriptTarget
  isCurrent?: () => boolean
}

/** The series on which the studio runs a script. */
export interface ScriptRunTarget extends ScriptTarget {
  instrumentId: string
  timeframe: string
  chartAdjustment: AgentChartContext['adjustment']
  symbolCode: string
}

/** How a run of the script studio has ended. */
export interface ScriptRunOutcome {
  status: 'succeeded' | 'failed' | 'busy' | 'stale' | 'cancelled'
  /** For the user. */
  message?: string
  sourceHash?: string
  target?: ScriptRunTarget
  errors?: readonly PineDiagnostic[]
  /** The run had something to draw, and the chart's answer to it. */
  outputDispatched?: boolean
  canvasReceipt?: ScriptApplyReceipt
  backtestResult?: { metrics: Pick<BacktestStatistics, 'totalTrades' | 'totalReturnPct' | 'maxDrawdownPct'> }
}

export interface ScriptRunOutcomeEvent {
  /** Rises with each run of the page. */
  sequence: number
  identity: { userId: string | null; identityGeneration: number }
  sourceCode: string
  outcome: ScriptRunOutcome
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'script:result': ScriptResultCommand
    /** Removes the applied result. The active scripts stay. */
    'script:clear': ScriptClearCommand
    'backtest:execution-artifacts': ExecutionArtifactsCommand
    /** A run of the script studio has ended, however it went. */
    'script:run-outcome': ScriptRunOutcomeEvent
    /** The user has closed a script's panel. */
    'script:panel-closed': { chartIndex: number; panelKey: string }
  }
}
