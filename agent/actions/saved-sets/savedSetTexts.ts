import { t } from '#app/i18n/i18n.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'

export function templateSummary({ action }: ActionTurn): string {
  const { op = 'save', name = '', templateName: from = name } = action?.templateManage ?? {}
  return t(`chartAgent.memberManage.template.summary.${op}`, { name, from })
}

export function compositionSummary({ action }: ActionTurn): string {
  const {
    op = 'save',
    name = '',
    compositionName: from = name,
    drawingCount: count = 0,
  } = action?.drawingComposition ?? {}
  return t(`chartAgent.memberManage.composition.summary.${op}`, { name, from, count })
}
