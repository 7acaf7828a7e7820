// What a run in the studio has shown of a script that an answer has written.
import type { ScriptRunOutcome, ScriptRunOutcomeEvent } from '#chart/host/scripts/scriptCommands.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import { isPineDraft, isValidPineDraftCheck, type PineDraft } from '#packages/core/agent/pineDraft.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { ScriptError } from '#packages/core/agent/TurnRequest.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { explainDiagnostic, locateDiagnostic } from '#scripts/editor/translateScriptMessage.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'

const { maxItems, items } = AGENT_SCHEMA_LIMITS.TurnRequest.pineFix.properties.errors

/** Whether a run was of this very script, by this user, on the chart for which it was written. */
export function pineRunOutcomeMatches(
  { context, pineDraft }: Pick<Turn, 'context' | 'pineDraft'>,
  { identity, sourceCode, outcome }: ScriptRunOutcomeEvent,
): boolean {
  const { target, sourceHash } = outcome
  if (!context || !target || !isPineDraft(pineDraft)) return false
  const { generation } = persistenceManager.captureNamespaceContext()
  return (
    identity.userId === currentUserId() &&
    identity.identityGeneration === generation &&
    sourceCode === pineDraft.source &&
    sourceHash === pineDraft.sourceSha256 &&
    target.chartId === context.chartId &&
    target.instrumentId === context.instrumentId &&
    target.timeframe === normalizeTimeframe(context.interval) &&
    target.chartAdjustment === context.adjustment
  )
}

/** Whether the context's chart still shows the same instrument and timeframe. */
export function isChartOf({ chartId, instrumentId, interval }: AgentChartContext, workspace: AppState): boolean {
  const shown = chartSeriesOf(workspace, Number(chartId.slice('chart-'.length)))
  return shown?.instrumentId === instrumentId && shown.interval === normalizeTimeframe(interval)
}

/** What the agent is to mend: the errors of the run, else those that the service has found. */
export function errorsToFix({ check }: PineDraft, outcome: ScriptRunOutcome | undefined): ScriptError[] {
  const found = isValidPineDraftCheck(check) ? (check.errors ?? []) : []
  const told = (outcome?.errors ?? []).map((error) => {
    return { ...locateDiagnostic(error), message: explainDiagnostic(error) }
  })
  const all = [...told, ...found].map(({ line, column, message }) =>
    withoutUndefined({ line, column, message: cutText(message, items.properties.message.maxLength) }),
  )
  const distinct = new Map(all.map((error) => [`${error.line} ${error.message}`, error]))
  return [...distinct.values()].slice(0, maxItems)
}

export function isAppliedOnChart({ status, canvasReceipt: receipt, target, sourceHash }: ScriptRunOutcome): boolean {
  const isApplied = receipt?.state === 'applied' && receipt.operation === 'apply'
  return status === 'succeeded' && isApplied && receipt.chartId === target?.chartId && receipt.sourceHash === sourceHash
}
