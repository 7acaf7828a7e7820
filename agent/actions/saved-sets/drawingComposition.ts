/*
 * Carries out the agent's changes to saved sets of drawings as a journaled action. Saving and
 * applying need the chart that the proposal was made for; renaming and deleting touch only the
 * stored list. A run checks its target, records through begin what was there before, makes the
 * change and returns what an undo needs. If a run is interrupted, judge compares that record with
 * the present state to tell whether the change took place. Changes to the list go through the
 * helpers shared with the templates, while applying has its own undo, because it changes the chart
 * and not the list.
 */
import { createJournaledActionKit, type KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import {
  assertViewHasDrawings,
  demandDrawings,
  drawingsOfAction,
} from '#agent/actions/drawing-edits/drawingsOfAction.ts'
import { isUserDrawing, MAX_COUNTED_DRAWINGS } from '#agent/actions/drawing-edits/userDrawings.ts'
import { t } from '#app/i18n/i18n.ts'
import type { DrawingCompositionChange } from '#packages/core/agent/actions/memberActions.ts'
import {
  useDrawingTemplatesStore,
  type CompositionResult,
  type DrawingComposition,
} from '#state/drawings/DrawingTemplatesStore.ts'
import {
  describeSets,
  judgeSetChange,
  undoOfSet,
  undoSetChange,
  type SavedSetUndo,
  type SetList,
  type SetsBefore,
} from './savedSets.ts'

const store = useDrawingTemplatesStore.getState

const COMPOSITIONS: SetList<DrawingComposition> = {
  kind: 'composition',
  read: () => store().compositions,
  write: (compositions) => useDrawingTemplatesStore.setState({ compositions }),
}

const ERROR_CODES = {
  invalid_name: 'composition_name_invalid',
  duplicate_name: 'composition_name_duplicate',
  empty_drawings: 'composition_empty',
  not_found: 'composition_missing',
}

/**
 * Applying leaves the list of sets as it was, so its undo keeps the ids of the copies that were
 * added to the chart.
 */
type CompositionUndo = SavedSetUndo<DrawingComposition> | { op: 'apply'; drawingIds: string[] }

interface Before extends SetsBefore {
  /** All drawings of the chart. */
  drawingIds: string[]
}

/** Saves drawings as a set, lays a set onto the chart, and names and deletes sets. It always waits for a click. */
export const drawingCompositionKit = createJournaledActionKit<DrawingCompositionChange, CompositionUndo, Before>({
  prefix: 'drawing-composition',
  type: 'drawing_composition',
  payload: ({ drawingComposition }) => drawingComposition,
  complete({ op, chartId, instrumentId }, { context }) {
    const needsChart = op === 'save' || op === 'apply'
    // A rename or delete is complete without a chart. For the other two, the payload must name the
    // same chart and instrument as the context of the turn.
    return !needsChart || (context?.chartId === chartId && context?.instrumentId === instrumentId)
  },
  confirms: () => true,
  undoable: () => true,

  async run({ payload, begin }) {
    const { op, name = '', compositionId = '', drawingIds, drawingCount } = payload
    // Taken before the change, because undoOfSet looks up the old set and its place in this list.
    const before = store().compositions
    const needsChart = op === 'save' || op === 'apply'
    if (needsChart) assertViewHasDrawings(payload)
    const manager = needsChart ? drawingsOfAction(payload) : undefined
    if (needsChart && !manager) return { errorCode: 'chart_changed' }
    const composition = store().getCompositionById(compositionId)
    if (op !== 'save' && !composition) return { errorCode: 'composition_missing' }
    const shown = manager?.getDrawingRecords() ?? []
    // Has to come before any change: judge later tells new sets and drawings from old ones by
    // these ids.
    await begin({ ...describeSets(COMPOSITIONS, compositionId), drawingIds: shown.map(({ id }) => id) })

    if (op === 'apply') {
      // Copies of their own: the set can be laid onto a chart again.
      const options = { regenerateIds: true, selectAdded: true, label: t('chartUi.indicatorHooks.appendDrawingSet') }
      const added = manager!.addExternalDrawings(composition!.drawings, options).map(({ id }) => id)
      // Nothing was added, so there is nothing to undo and the action counts as failed.
      if (added.length === 0) return { errorCode: 'composition_empty' }
      return { objectIds: [compositionId], local: { op, drawingIds: added } }
    }
    let result: CompositionResult = { success: true, id: compositionId }
    if (op === 'save') {
      // Named ids select exactly those drawings; a false from includes doesn't fall through to the
      // right side. Only when no ids were given are all of the user's own drawings taken.
      const drawings = shown.filter((drawing) => drawingIds?.includes(drawing.id) ?? isUserDrawing(drawing))
      // The user agreed to a certain number. If the proposal said 1 and that drawing is gone, 0 is
      // not 1 and nothing is saved. Counts above the maximum are compared as the maximum.
      if (Math.min(drawings.length, MAX_COUNTED_DRAWINGS) !== drawingCount) return { errorCode: 'chart_changed' }
      result = store().saveComposition(name, drawings)
    } else if (op === 'rename') result = store().renameComposition(compositionId, name)
    else store().deleteComposition(compositionId)
    if (!result.success) return { errorCode: ERROR_CODES[result.error] }
    return { objectIds: [result.id], local: undoOfSet(COMPOSITIONS, op, result.id, before) }
  },

  async undo({ payload, local }) {
    // Only the copies go; the set itself stays in the list.
    if (local.op !== 'apply') undoSetChange(COMPOSITIONS, local)
    else demandDrawings(payload).deleteByIds(local.drawingIds)
    return {}
  },

  async judge({ payload, intent }): Promise<KitOutcome<CompositionUndo>> {
    const { op, name = '', compositionId: id } = payload
    const before = intent ?? { ids: [], drawingIds: [] }
    if (op !== 'apply') return judgeSetChange(COMPOSITIONS, { op, id, name: name.trim() }, before)
    const shown = demandDrawings(payload)
      .getDrawingRecords()
      .map((drawing) => drawing.id)
    // What is on the chart now but wasn't before counts as laid down by the action: with 'a'
    // before and 'a' and 'x' now, the undo gets 'x'. If nothing is new, the action is judged as
    // failed.
    const drawingIds = shown.filter((drawingId) => !before.drawingIds.includes(drawingId))
    return drawingIds.length > 0 ? { objectIds: [id!], local: { op, drawingIds } } : { errorCode: 'sync_failed' }
  },
})
