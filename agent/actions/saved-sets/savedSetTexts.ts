/*
 * Builds the one-line summaries on the cards, choosing the text by the op of the action.
 */
import { withChartName } from '#agent/actions/chart-ops/actionChart.ts'
import { t } from '#app/i18n/i18n.ts'
import type { DrawingCompositionChange, TemplateManage } from '#packages/core/agent/actions/memberActions.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'

const SUMMARY_KEYS: Record<(TemplateManage | DrawingCompositionChange)['op'], string> = {
  save: 'summarySave',
  update: 'summaryUpdate',
  apply: 'summaryApply',
  rename: 'summaryRename',
  delete: 'summaryDelete',
}

export function templateSummary({ action }: ActionTurn): string {
  // Where the proposal carries no current name, the new one stands in for it, so the text has no
  // gap. The defaults also cover a turn without an action.
  const { op = 'save', name = '', templateName: from = name } = action?.templateManage ?? {}
  return t(`chartAgent.memberManage.template.${SUMMARY_KEYS[op]}`, { name, from })
}

export function compositionSummary({ action }: ActionTurn): string {
  const {
    op = 'save',
    name = '',
    compositionName: from = name,
    drawingCount: count = 0,
    chartId,
  } = action?.drawingComposition ?? {}
  const text = t(`chartAgent.memberManage.composition.${SUMMARY_KEYS[op]}`, { name, from, count })
  // The chart is named only when the proposal carries one.
  return chartId ? withChartName(text, chartId) : text
}
