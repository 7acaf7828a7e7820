/*
 * Carries out the agent's edits of the user's own drawings, after a confirmation, through a
 * journaled kit. A run finds the chart's drawings, stores an intent, checks that the chart is
 * still the same and then changes everything within one history transaction. If a run was
 * interrupted, `judge` compares the stored intent with what is left on the chart. Single edits are
 * bound to the revision the agent saw, while bulk edits pick their targets from the chart when
 * they run.
 */
import { createJournaledActionKit, type KitView } from '#agent/actions/journal/createJournaledActionKit.ts'
import { t } from '#app/i18n/i18n.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { toDrawingRecord } from '#chart/drawings/model/drawingRecords.ts'
import type { ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { UserDrawingBulk, UserDrawingEdit, UserDrawingOp } from '#packages/core/agent/actions/AgentAction.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { applicablePatch, applyDrawingPatch, drawingMatchesPatch } from './drawingPatches.ts'
import { demandDrawings, drawingsOfAction } from './drawingsOfAction.ts'
import { drawingRevision, isUserDrawing } from './userDrawings.ts'

/** What an interrupted edit is judged by: which drawings were there, or which ones were to be changed. */
type EditIntent = { present: boolean[] } | { targets: string[] }

/** The chart's own undo takes an edit back, so the card offers none. */
export const userDrawingEditKit = createJournaledActionKit<UserDrawingEdit, undefined, EditIntent>({
  prefix: 'user-drawing-edit',
  type: 'user_drawing_edit',
  payload: ({ userDrawingEdit }) => userDrawingEdit,
  complete({ chartId, instrumentId, ops = [], bulk }, { context }) {
    // The edit must be for the chart and instrument of the question, and hold either single edits
    // or a bulk, but not both.
    const isOfChart = chartId === context?.chartId && instrumentId === context.instrumentId
    return isOfChart && (bulk ? ops.length === 0 && isWellFormed(bulk) : ops.length > 0)
  },
  confirms: () => true,
  undoable: () => false,

  async run({ payload: edit, begin }) {
    const manager = demandDrawings(edit)
    const { ops = [], bulk } = edit
    const targets = bulk ? targetsOf(manager, bulk) : []
    // Ends before `begin`, so no intent is stored for an edit that has nothing to change.
    if (bulk && targets.length === 0) {
      return { results: [{ index: 0, status: 'skipped', errorCode: 'drawing_missing', count: 0 }] }
    }
    // Has to come before the first change, since it is what `judge` relies on after an
    // interruption. A bulk stores the ids it means, single edits store whether each drawing was
    // there.
    await begin(
      bulk
        ? { targets: targets.map(({ id }) => id) }
        : { present: ops.map(({ drawingId }) => manager.getDrawingById(drawingId) !== undefined) },
    )
    // The user may have opened another instrument while the intent was stored.
    if (drawingsOfAction(edit) !== manager) return { results: failAll(edit, 'chart_changed') }
    const label = t('chartAgent.memberActions.drawing.aria')
    // One transaction makes one undo step of the whole edit. The targets are looked up again,
    // because drawings may have come or gone while the intent was stored.
    return {
      results: manager.runHistoryTransaction(label, () =>
        bulk
          ? [applyBulk(manager, targetsOf(manager, bulk), bulk)]
          : ops.map((op, index) => applyOp(manager, op, index)),
      ),
    }
  },

  // Without the chart, every drawing would seem to be gone.
  judge: async ({ payload: edit, intent }) => ({ results: judge(edit, intent, demandDrawings(edit)) }),
})

/** The question told the service of some drawings only. The card must tell how many would change, and then how many have. */
export function inspectUserDrawingEdit(turn: ActionTurn): KitView<UserDrawingEdit> {
  const view = userDrawingEditKit.inspect(turn)
  const { payload: edit, needsConfirmation, itemResults: [result] = [] } = view
  if (!edit?.bulk) return view
  // The chart is counted only while the card waits for the click. Afterwards the removed drawings
  // would be missing from the count.
  const manager = needsConfirmation ? drawingsOfAction(edit) : undefined
  const changed = result?.status === 'applied' ? result.count : undefined
  // With three matching drawings the waiting card says 3, whatever the question said. Later the
  // count of the result is used, and the question's own count if there is none.
  const count = manager ? targetsOf(manager, edit.bulk).length : (changed ?? edit.bulk.count)
  return { ...view, payload: { ...edit, bulk: { ...edit.bulk, count } } }
}

function isWellFormed({ op, scope, drawingType, patch }: UserDrawingBulk): boolean {
  // The scope `type` needs a type to look for, and an update needs a patch.
  return (scope !== 'type' || !!drawingType) && (op === 'remove' || isPlainRecord(patch))
}

function applyOp(manager: DrawingManager, op: UserDrawingOp, index: number): ActionItemResult {
  const { drawingId, rev, patch = {} } = op
  const drawing = manager.getDrawingById(drawingId)
  if (!drawing) return { index, status: 'skipped', errorCode: 'drawing_missing' }
  if (!isUserDrawing(drawing)) return { index, status: 'failed', errorCode: 'drawing_rejected' }
  // The user has changed the drawing since the agent saw it, so the edit no longer fits and the
  // user's version stays.
  if (drawingRevision(toDrawingRecord(drawing)) !== rev) {
    return { index, status: 'skipped', errorCode: 'drawing_changed' }
  }
  return { index, ...change(manager, drawing, op.op, patch) }
}

function applyBulk(
  manager: DrawingManager,
  targets: readonly DrawingObject[],
  { op, patch = {} }: UserDrawingBulk,
): ActionItemResult {
  const changes = targets.map((drawing) => change(manager, drawing, op, patch))
  const count = changes.filter(({ status }) => status === 'applied').length
  // One success is enough. With three targets, two changed and one skipped, the result is
  // `applied` with a count of 2.
  if (count > 0) return { index: 0, status: 'applied', count }
  // If nothing was changed, a failure is told before a skip.
  const failed = changes.find(({ status }) => status === 'failed')
  return { index: 0, ...(failed ?? changes[0]!), count }
}

/** A drawing that the patch can't change at all is left out. */
function change(
  manager: DrawingManager,
  drawing: DrawingObject,
  op: UserDrawingOp['op'],
  patch: NonNullable<UserDrawingOp['patch']>,
): Omit<ActionItemResult, 'index'> {
  const { id } = drawing
  const told = (isDone: boolean) =>
    isDone ? { status: 'applied' as const } : { status: 'failed' as const, errorCode: 'drawing_rejected' }
  if (op === 'remove') {
    manager.deleteById(id)
    // The manager is asked again, so a drawing that is still there counts as a failure.
    return told(!manager.getDrawingById(id))
  }
  // Judged by the narrowed patch, so a colour that the tool doesn't take isn't held against the
  // fields that were changed.
  const applicable = applicablePatch(drawing, patch)
  if (Object.keys(applicable).length === 0) return { status: 'skipped', errorCode: 'drawing_rejected' }
  applyDrawingPatch(manager, drawing, applicable)
  // Looks the drawing up anew, because the one passed in may not show the changes.
  return told(drawingMatchesPatch(manager.getDrawingById(id), applicable))
}

function targetsOf(
  manager: DrawingManager,
  { scope, drawingType, exceptTypes = [] }: UserDrawingBulk,
): DrawingObject[] {
  return manager.getDrawings().filter((drawing) => {
    // `exceptTypes` counts only outside the scope `type`. If it is empty, every type is meant.
    const isMeant = scope === 'type' ? drawing.type === drawingType : !exceptTypes.includes(drawing.type)
    return isUserDrawing(drawing) && isMeant
  })
}

function judge(
  { ops = [], bulk }: UserDrawingEdit,
  intent: EditIntent | undefined,
  manager: DrawingManager,
): ActionItemResult[] {
  // A replay holds drawings back that are still there.
  const left = new Set(manager.exportDrawings().map(({ id }) => id))
  const isGone = (id: string) => !left.has(id)
  if (bulk) {
    const targets = intent && 'targets' in intent ? intent.targets : []
    // Ids can only prove a removal. An interrupted bulk update therefore counts 0 and is told as
    // failed.
    const count = bulk.op === 'remove' ? targets.filter(isGone).length : 0
    return count > 0
      ? [{ index: 0, status: 'applied', count }]
      : [{ index: 0, status: 'failed', errorCode: 'drawing_rejected', count }]
  }
  const present = intent && 'present' in intent ? intent.present : []
  return ops.map(({ op, drawingId }, index): ActionItemResult => {
    // The flags are in the order of `ops`. A drawing that wasn't there before the run can't have
    // been removed by it.
    if (!present[index]) return { index, status: 'skipped', errorCode: 'drawing_missing' }
    // Without this earlier presence, a missing drawing would prove nothing. An update is told as
    // failed, since the intent holds no trace of it.
    return op === 'remove' && isGone(drawingId)
      ? { index, status: 'applied' }
      : { index, status: 'failed', errorCode: 'drawing_rejected' }
  })
}

function failAll({ ops = [undefined] }: { ops?: readonly unknown[] }, errorCode: string): ActionItemResult[] {
  // When `ops` is absent, the default list has one entry, so a bulk edit gets its single result at
  // index 0.
  return ops.map((_, index) => ({ index, status: 'failed', errorCode }))
}
