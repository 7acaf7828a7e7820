/*
 * Carries out the agent's changes to indicator templates as a journaled action. A run finds the
 * template by the id in the payload, records the list through begin, applies the change to the
 * store and returns an undo record. That record joins the change of the list, handled by the
 * helpers shared with drawing compositions, with the template that was active before. After an
 * interruption, judge works out from the recorded ids and time whether the change took place.
 */
import { createJournaledActionKit, type KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import { readChartContent } from '#features/indicators/templates/applyIndicatorTemplate.ts'
import { toWireTemplateId } from '#packages/core/agent/actions/ChartOp.ts'
import type { TemplateManage } from '#packages/core/agent/actions/memberActions.ts'
import type { IndicatorTemplate } from '#state/indicators/IndicatorTemplate.ts'
import { IndicatorTemplatesStore, type TemplateResult } from '#state/indicators/IndicatorTemplatesStore.ts'
import {
  describeSets,
  judgeSetChange,
  undoOfSet,
  undoSetChange,
  type SavedSetUndo,
  type SetList,
  type SetsBefore,
} from './savedSets.ts'

const store = IndicatorTemplatesStore.getState

const TEMPLATES: SetList<IndicatorTemplate> = {
  kind: 'template',
  read: () => store().templates,
  write: (templates) => IndicatorTemplatesStore.setState({ templates }),
}

const ERROR_CODES = {
  invalid_name: 'template_name_invalid',
  duplicate_name: 'template_name_duplicate',
  empty_indicators: 'template_empty',
  not_found: 'template_missing',
}

interface TemplateUndo {
  change: SavedSetUndo<IndicatorTemplate>
  /** The template that was active before. */
  activeId: string | null
}

/** Saves, renames, replaces and deletes indicator templates. */
export const templateManageKit = createJournaledActionKit<TemplateManage, TemplateUndo, SetsBefore>({
  prefix: 'template-manage',
  type: 'template_manage',
  payload: ({ templateManage }) => templateManage,
  // Only the two that lose existing content ask first; saving and renaming don't.
  confirms: ({ op }) => op === 'update' || op === 'delete',
  undoable: () => true,

  async run({ payload, begin }) {
    const { op, name = '' } = payload
    // Both are read before the change: undoOfSet needs the old list, and the undo needs the
    // template that was active until then.
    const [before, { activeTemplateId: activeId }] = [store().templates, store()]
    const template = findTemplate(payload)
    if (op !== 'save' && !template) return { errorCode: 'template_missing' }
    // Comes after the check for a missing template and before the store is touched, so judge can
    // compare with the state before the change.
    await begin(describeSets(TEMPLATES, template?.id))
    const result = apply(op, template, name.trim())
    if (!result.success) return { errorCode: ERROR_CODES[result.error] }
    return { objectIds: [result.id], local: { change: undoOfSet(TEMPLATES, op, result.id, before), activeId } }
  },

  async undo({ local: { change, activeId } }) {
    // After a save, the active template is put back only if the saved one is still active; a
    // choice the user has made since then stands.
    const wasActive = change.op === 'save' && store().activeTemplateId === change.id
    undoSetChange(TEMPLATES, change)
    // The saved template had taken the place of this one, or this one was deleted.
    if (wasActive || (change.op === 'delete' && change.before.id === activeId)) store().setActiveTemplateId(activeId)
    return {}
  },

  async judge({ payload, intent }) {
    const { op, name = '' } = payload
    // A deleted one can't be found by the name that travels.
    const id = findTemplate(payload)?.id ?? intent?.ids.find((known) => toWireTemplateId(known) === payload.templateId)
    const outcome = judgeSetChange(TEMPLATES, { op, id, name: name.trim() }, intent ?? { ids: [] })
    return withActive(outcome)
  },
})

/**
 * The payload carries the id in its wire form, so the stored ids are converted for the comparison
 * and not the other way round.
 */
function findTemplate({ templateId }: TemplateManage): IndicatorTemplate | undefined {
  return store().templates.find(({ id }) => toWireTemplateId(id) === templateId)
}

function apply(op: TemplateManage['op'], template: IndicatorTemplate | undefined, name: string): TemplateResult {
  if (op === 'save') return store().saveTemplate(name, readChartContent())
  // Every op but a save needs a template; run has already returned when there is none.
  const { id, name: ownName } = template!
  if (op === 'rename') return store().renameTemplate(id, name)
  if (op === 'delete') store().deleteTemplate(id)
  else if (isEmpty()) return { success: false, error: 'empty_indicators' }
  else return store().updateTemplate(id, { ...readChartContent(), name: ownName })
  return { success: true, id }
}

function isEmpty(): boolean {
  const { indicators, scriptCatalogIds } = readChartContent()
  return indicators.length + scriptCatalogIds.length === 0
}

/**
 * Wraps the undo record of a judged action in the form that this kit's undo expects. Which
 * template was active before isn't in the record, so activeId is null, and undoing a judged save
 * whose template is active leaves none active. Outcomes without an undo record, such as a judged
 * rename, stay without one.
 */
function withActive(outcome: KitOutcome<SavedSetUndo<IndicatorTemplate>>): KitOutcome<TemplateUndo> {
  if ('errorCode' in outcome || 'results' in outcome) return outcome as KitOutcome<TemplateUndo>
  const { local, ...rest } = outcome
  return { ...rest, ...(local && { local: { change: local, activeId: null } }) }
}
