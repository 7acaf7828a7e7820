import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import {
  applyTemplateToCharts,
  buildResonanceSnapshot,
  readChartContent,
} from '#features/indicators/templates/applyIndicatorTemplate.ts'
import { toWireTemplateId } from '#packages/core/agent/actions/ChartOp.ts'
import { deepClone } from '#packages/core/records/deepClone.ts'
import {
  isSameIndicatorTemplateContent,
  type IndicatorTemplate,
  type IndicatorTemplateContent,
} from '#state/indicators/IndicatorTemplate.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

export interface TemplateUndo {
  /** What the charts showed before. */
  before: IndicatorTemplate
  /** What the template has left. Anything else by now is the user's. */
  left: IndicatorTemplateContent
  activeTemplateId: string | null
}

/** Replaces the indicators of the charts with a saved set. */
export function applyTemplateOp(templateId: string): { undo: TemplateUndo; missingScripts: number } {
  const { templates, activeTemplateId } = IndicatorTemplatesStore.getState()
  const template = templates.find(({ id }) => toWireTemplateId(id) === templateId)
  if (!template) throw new ChartOpError('template_missing')
  const before = templateUndoSnapshot()
  const missingScripts = applyTemplateToCharts(template)
  return { undo: { before, left: deepClone(readChartContent()), activeTemplateId }, missingScripts }
}

export function undoTemplateOp({ before, left, activeTemplateId }: TemplateUndo): void {
  const current = readChartContent()
  if (isSameIndicatorTemplateContent(current, { ...before, ...settingsOf(current) })) return
  if (!isSameIndicatorTemplateContent(current, left)) throw new ChartOpError('chart_changed')
  applyTemplateToCharts(before)
  IndicatorTemplatesStore.getState().setActiveTemplateId(activeTemplateId)
}

/** `before` holds settings that the charts' content only has while their analysis is shown. */
function settingsOf({ advancedParams, resonanceSnapshot }: IndicatorTemplateContent) {
  return { advancedParams, resonanceSnapshot }
}

/** Unlike a saved template it holds all settings, since what a template lacks would stay as the other one has set it. */
export function templateUndoSnapshot(): IndicatorTemplate {
  const { chanLunParams, dowTheoryParams } = useAppStore.getState()
  const { threshold, mountedIndicators } = ResonancePanelStore.getState().config
  const enabledIndicatorTypes = mountedIndicators.filter(({ enabled }) => enabled).map(({ type }) => type)
  return deepClone({
    ...readChartContent(),
    id: 'agent-undo',
    name: 'agent-undo',
    createdAt: 0,
    updatedAt: 0,
    version: 1,
    advancedParams: { chanLun: chanLunParams, dowTheory: dowTheoryParams },
    resonanceSnapshot: { enabled: buildResonanceSnapshot() !== undefined, threshold, enabledIndicatorTypes },
  })
}
