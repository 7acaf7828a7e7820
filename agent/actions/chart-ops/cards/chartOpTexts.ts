/*
 * Turns the outcome of a chart operation into the line that is shown for it. chartOpStateText
 * picks the sentence by the recorded status, and for a skipped or failed operation it asks
 * chartOpReason for the reason to put into it. A code is looked up in two tables of translation
 * keys, and the label of the tool step stands in for a code that neither table has.
 */
import { VIEW_LIMIT_CODES } from '#agent/actions/chart-ops/ChartOpError.ts'
import { CHANGED_SINCE, type ChartOpResult } from '#agent/actions/chart-ops/ChartOpResult.ts'
import { toolStepStateLabel } from '#agent/answers/turns/toolProgress.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { VIEW_LIMIT_KEYS } from '#chart/host/viewLimits.ts'
import type { ActionState } from '#packages/core/agent/actions/AgentAction.ts'

/** The last word of the text for each reason that the chart gives. */
const REASONS: Record<string, string> = {
  chart_changed: 'chartChanged',
  chart_unavailable: 'chartUnavailable',
  replay_unavailable: 'replayUnavailable',
  replay_not_active: 'replayNotActive',
  invalid_params: 'invalidParams',
  view_no_change: 'viewNoChange',
  timeframe_unavailable: 'timeframeUnavailable',
  layout_unavailable: 'layoutUnavailable',
  chart_type_unavailable: 'chartTypeUnavailable',
  panel_unavailable: 'panelUnavailable',
  template_missing: 'templateMissing',
  research_tool_hidden: 'researchToolHidden',
  research_tool_unavailable: 'researchToolUnavailable',
  research_tool_already_open: 'researchToolAlreadyOpen',
  unknown_indicator: 'unknownIndicator',
  drawing_rejected: 'drawingRejected',
  drawing_duplicate: 'drawingDuplicate',
  drawing_modified: 'drawingModified',
  drawing_already_removed: 'drawingAlreadyRemoved',
  anchor_out_of_range: 'anchorOutOfRange',
  [CHANGED_SINCE]: 'changedSince',
  CHART_ROLLBACK_INCOMPLETE: 'rollbackIncomplete',
}

/** The keys of what the chart itself tells for the same reason. */
const CHART_REASONS: Record<string, string> = {
  [VIEW_LIMIT_CODES.view]: VIEW_LIMIT_KEYS.view,
  [VIEW_LIMIT_CODES.chartType]: VIEW_LIMIT_KEYS.chartType,
  replay_not_in_intraday: 'chartUi.intraday.noReplay',
}

export function chartOpReason(t: Translate, code: string): string {
  // The chart's own wording goes first, so a code found here does not get as far as REASONS.
  const chartKey = CHART_REASONS[code]
  if (chartKey) return t(chartKey)
  const word = REASONS[code]
  // The service's tools have reasons of their own for what they refuse.
  return word ? t(`chartAgent.chartOps.err.${word}`) : toolStepStateLabel('set_chart_view', 'failed', code)
}

export function chartOpStateText(
  t: Translate,
  record: ChartOpResult | undefined,
  cardState: ActionState = 'pending',
): string {
  // Without a record there is no outcome to tell: a pending card says so, and a card in another
  // state says that the operation was not done.
  if (!record) return t(`chartAgent.chartOps.opState.${cardState === 'pending' ? 'pending' : 'notDone'}`)
  const { status, message, errorCode } = record
  if (status === 'applied' || status === 'undone') return t(`chartAgent.chartOps.opState.${status}`)
  // An empty message counts as none. Without a code, too, the reason is that of chart_unavailable.
  const reason = message || chartOpReason(t, errorCode ?? 'chart_unavailable')
  // This reason stands alone and is not put into the sentence for skipped or failed operations.
  if (errorCode === CHANGED_SINCE) return reason
  return t(status === 'skipped' ? 'chartAgent.chartOps.opSkipped' : 'chartAgent.chartOps.opFailed', { reason })
}
