import { createActionJournal } from '#agent/actions/journal/ActionJournal.ts'
import type { ActionCommandContext, ActionCommandResult, ActionView } from '#agent/actions/kinds/ActionKindSpec.ts'
import { t } from '#app/i18n/i18n.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { toDrawingRecord } from '#chart/drawings/model/drawingRecords.ts'
import { drawingsOfChart } from '#chart/host/linking/mountedCharts.ts'
import { itemsReceiptOf, receiptOf, type ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import type {
  AgentAction,
  UserDrawingBulk,
  UserDrawingEdit,
  UserDrawingOp,
} from '#packages/core/agent/actions/AgentAction.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { createAbortError } from '#packages/core/lifetime/abort.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { followedStock } from '#state/workspace/symbols/chartSlots.ts'
import { applicablePatch, applyDrawingPatch, drawingMatchesPatch } from './drawingPatches.ts'
import { drawingRevision, isUserDrawing } from './userDrawings.ts'

export interface UserDrawingEditView extends ActionView {
  edit?: UserDrawingEdit
  bulk?: UserDrawingBulk
}

/** What an interrupted edit is judged by: which drawings were there, or which ones were to be changed. */
type EditIntent = { present: boolean[] } | { targets: string[] }

/** The chart's own undo takes an edit back, so nothing is kept for another one. */
const journal = createActionJournal<undefined, EditIntent>({
  prefix: 'user-drawing-edit',
  keepLocal: () => false,
  residue: () => [],
})

interface Checked {
  action: AgentAction
  edit: UserDrawingEdit
  chartIndex: number
}

function checkTurn({ action, context, contextHash }: ActionTurn): Checked {
  const edit = action?.type === 'user_drawing_edit' ? action.userDrawingEdit : undefined
  const isOfChart = edit?.chartId === context?.chartId && edit?.instrumentId === context?.instrumentId
  const { ops = [], bulk } = edit ?? {}
  const isWhole = bulk ? ops.length === 0 && isWellFormed(bulk) : ops.length > 0
  if (!action || !edit || !context || action.contextHash !== contextHash || !isOfChart || !isWhole) {
    throw new Error(t('chartAgent.journal.actionIncomplete'))
  }
  return { action, edit, chartIndex: Number(edit.chartId.slice('chart-'.length)) }
}

function isWellFormed({ op, scope, drawingType, patch }: UserDrawingBulk): boolean {
  return (scope !== 'type' || !!drawingType) && (op === 'remove' || isPlainRecord(patch))
}

/** Returns the action, or throws when it isn't whole. */
export function userDrawingEditAction(turn: ActionTurn): AgentAction {
  return checkTurn(turn).action
}

export function executeUserDrawingEdit(
  turn: ActionTurn,
  { signal, confirmed }: Pick<ActionCommandContext, 'signal' | 'confirmed'>,
): Promise<ActionCommandResult> {
  return journal.command(
    turn,
    signal,
    () => checkTurn(turn),
    async ({ action, edit, chartIndex }, owner, ticket) => {
      if (action.state !== 'pending' || turn.status !== 'pending_action') return { turn, receiptPending: false }
      if (journal.hasRecord(owner, turn)) throw new Error(t('chartAgent.journal.unconfirmed'))
      if (!confirmed) throw new Error(t('chartAgent.journal.needsConfirmation'))
      const report = (results: ActionItemResult[]) => {
        const receipt = itemsReceiptOf(action, results, undefined)
        return journal.record(owner, ticket, { turn, receipt, confirmed: false }, signal)
      }
      const manager = showsInstrument(edit, chartIndex) ? drawingsOfChart(chartIndex) : undefined
      if (!manager) throw new Error(t('chartAgent.journal.chartChanged'))

      const { ops = [], bulk } = edit
      const targets = bulk ? targetsOf(manager, bulk) : []
      if (bulk && targets.length === 0) {
        return report([{ index: 0, status: 'skipped', errorCode: 'drawing_missing', count: 0 }])
      }
      if (signal.aborted) throw createAbortError(t('chartAgent.journal.stopped'))
      const intent = bulk
        ? { targets: targets.map(({ id }) => id) }
        : { present: ops.map(({ drawingId }) => manager.getDrawingById(drawingId) !== undefined) }
      if (!(await journal.writeIntent(owner, turn, 'apply', intent))) {
        throw new Error(t('chartAgent.journal.storageUnavailable'))
      }
      journal.assertIdentity(owner)
      // The user may have opened another instrument while the intent was stored.
      if (!showsInstrument(edit, chartIndex) || drawingsOfChart(chartIndex) !== manager) {
        return report(failAll(edit, 'chart_changed'))
      }
      const label = t('chartAgent.memberActions.drawing.aria')
      return report(
        manager.runHistoryTransaction(label, () =>
          bulk
            ? [applyBulk(manager, targetsOf(manager, bulk), bulk)]
            : ops.map((op, index) => applyOp(manager, op, index)),
        ),
      )
    },
  )
}

/** Finds out from the chart how an interrupted edit has ended. */
export function resumeUserDrawingEdit(turn: ActionTurn, signal?: AbortSignal): Promise<ActionCommandResult> {
  return journal.command(
    turn,
    signal,
    () => checkTurn(turn),
    async ({ action, edit, chartIndex }, owner, ticket) => {
      const stored = journal.readStored(owner, turn)
      if (stored?.phase !== 'intent' || action.state !== 'pending') {
        throw new Error(t('chartAgent.journal.nothingToSave'))
      }
      const manager = showsInstrument(edit, chartIndex) ? drawingsOfChart(chartIndex) : undefined
      // Without the chart, every drawing would seem to be gone.
      if (!manager) throw new Error(t('chartAgent.journal.chartChanged'))
      const receipt = itemsReceiptOf(action, judge(edit, stored.intent, manager), undefined)
      return journal.record(owner, ticket, { turn, receipt, confirmed: false }, signal)
    },
  )
}

export function cancelUserDrawingEdit(turn: ActionTurn, signal?: AbortSignal): Promise<ActionCommandResult> {
  return journal.command(
    turn,
    signal,
    () => checkTurn(turn),
    async ({ action }, owner, ticket) => {
      if (action.state !== 'pending') return { turn, receiptPending: false }
      if (journal.hasRecord(owner, turn)) throw new Error(t('chartAgent.journal.unconfirmed'))
      return journal.record(owner, ticket, { turn, receipt: receiptOf(action, 'cancelled'), confirmed: false }, signal)
    },
  )
}

const NOTHING = { needsConfirmation: false, receiptPending: false, recoveryRequired: false, canUndo: false }

export function inspectUserDrawingEdit(turn: ActionTurn): UserDrawingEditView {
  const { action } = turn
  const edit = action?.userDrawingEdit
  if (!action || !edit) return { ...NOTHING, state: 'unavailable' }
  const { state, itemResults, errorCode } = action
  const shown = { ...NOTHING, edit, ...(edit.bulk && { bulk: edit.bulk }) }
  const { entry, stored, unreadable } = journal.inspect(turn)
  if (entry) {
    const results = entry.confirmed ? entry.turn.action?.itemResults : entry.receipt.itemResults
    return { ...shown, ...journal.view(entry, turn), ...(results && { itemResults: results }) }
  }
  if (unreadable) return { ...shown, state, ...journal.unreadableView() }
  if (stored?.phase === 'intent' && state === 'pending') {
    const error = t('chartAgent.journal.unconfirmed')
    return { ...shown, state, receiptPending: true, recoveryRequired: true, error }
  }
  const isWaiting = state === 'pending' && turn.status === 'pending_action'
  const bulk = isWaiting && edit.bulk && countTargets(edit, edit.bulk)
  return {
    ...shown,
    ...(bulk && { bulk, edit: { ...edit, bulk } }),
    state,
    needsConfirmation: isWaiting,
    ...(itemResults && { itemResults }),
    ...(errorCode && { errorCode }),
  }
}

function applyOp(manager: DrawingManager, op: UserDrawingOp, index: number): ActionItemResult {
  const { drawingId, rev, patch = {} } = op
  const drawing = manager.getDrawingById(drawingId)
  if (!drawing) return { index, status: 'skipped', errorCode: 'drawing_missing' }
  if (!isUserDrawing(drawing)) return { index, status: 'failed', errorCode: 'drawing_rejected' }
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
  if (count > 0) return { index: 0, status: 'applied', count }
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
    return told(!manager.getDrawingById(id))
  }
  const applicable = applicablePatch(drawing, patch)
  if (Object.keys(applicable).length === 0) return { status: 'skipped', errorCode: 'drawing_rejected' }
  applyDrawingPatch(manager, drawing, applicable)
  return told(drawingMatchesPatch(manager.getDrawingById(id), applicable))
}

function targetsOf(manager: DrawingManager, { scope, drawingType }: UserDrawingBulk): DrawingObject[] {
  return manager.getDrawings().filter((drawing) => {
    return isUserDrawing(drawing) && (scope !== 'type' || drawing.type === drawingType)
  })
}

/** The question told the service of some drawings only. Whoever confirms must know how many would change. */
function countTargets(edit: UserDrawingEdit, bulk: UserDrawingBulk): UserDrawingBulk {
  const chartIndex = Number(edit.chartId.slice('chart-'.length))
  const manager = showsInstrument(edit, chartIndex) ? drawingsOfChart(chartIndex) : undefined
  return manager ? { ...bulk, count: targetsOf(manager, bulk).length } : bulk
}

function judge(
  { ops = [], bulk }: UserDrawingEdit,
  intent: EditIntent | undefined,
  manager: DrawingManager,
): ActionItemResult[] {
  const isGone = (id: string) => !manager.getDrawingById(id)
  if (bulk) {
    const targets = intent && 'targets' in intent ? intent.targets : []
    const count = bulk.op === 'remove' ? targets.filter(isGone).length : 0
    return count > 0
      ? [{ index: 0, status: 'applied', count }]
      : [{ index: 0, status: 'failed', errorCode: 'drawing_rejected', count }]
  }
  const present = intent && 'present' in intent ? intent.present : []
  return ops.map(({ op, drawingId }, index): ActionItemResult => {
    if (!present[index]) return { index, status: 'skipped', errorCode: 'drawing_missing' }
    return op === 'remove' && isGone(drawingId)
      ? { index, status: 'applied' }
      : { index, status: 'failed', errorCode: 'drawing_rejected' }
  })
}

function failAll({ ops = [undefined] }: { ops?: readonly unknown[] }, errorCode: string): ActionItemResult[] {
  return ops.map((_, index) => ({ index, status: 'failed', errorCode }))
}

function showsInstrument({ instrumentId }: UserDrawingEdit, chartIndex: number): boolean {
  return lowerText(followedStock(useAppStore.getState(), chartIndex)?.instrumentId) === instrumentId
}
