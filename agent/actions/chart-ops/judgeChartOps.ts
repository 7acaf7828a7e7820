// What can be told of operations whose own record is missing: from what the charts show now, or from what the service
// was told.
import { aiLayerDrawingsPresent } from '#agent/chart-layer/layerDrawings.ts'
import { instanceOfLayer } from '#agent/indicators/indicatorInstances.ts'
import { t } from '#app/i18n/i18n.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { layerIdOf, turnIdOfShape } from '#packages/core/agent/actions/agentLayer.ts'
import type { ChartOp, ChartOpOf } from '#packages/core/agent/actions/ChartOp.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { aiLayerRecords } from '#state/agent/aiLayerRecords.ts'
import { assertChartUnchanged, chartIndexOfAction, instrumentOfAction } from './actionChart.ts'
import { ChartOpError } from './ChartOpError.ts'
import { isRevertable, type ChartOpResult, type ChartOpUndo } from './ChartOpResult.ts'
import { isScriptIndicator } from './indicators/scriptIndicators.ts'

/** Throws when the chart isn't there to tell. */
export function judgeInterruptedOps(turn: ActionTurn, ops: readonly ChartOp[]): ChartOpResult[] {
  // Runs before the loop so that one check covers all operations: if the chart can't be judged,
  // none of them gets a result.
  try {
    assertChartUnchanged(turn, {})
  } catch (failure) {
    // Only a ChartOpError becomes the request to come back to the chart. Any other failure is
    // passed on as it is.
    if (failure instanceof ChartOpError) throw comeBackFirst()
    throw failure
  }
  return ops.map((op, index): ChartOpResult => {
    // The index is part of the group id under which storedNotes looks, so ops has to be the
    // complete list in its own order. In a filtered list, the operation at 2 might be looked up as
    // the one at 1.
    const found = findTraces(turn, op, index)
    if (found) return { index, kind: op.kind, status: 'applied', ...found }
    // No trace is no proof that nothing happened. Kinds that findTraces doesn't look for, such as
    // erase, end up here too, so the message speaks of an unknown outcome.
    const message = t('chartAgent.chartOps.logic.unknownOutcome')
    return { index, kind: op.kind, status: 'failed', objectIds: [], errorCode: 'chart_unavailable', message }
  })
}

type Traces = Pick<ChartOpResult, 'objectIds' | 'skippedShapes' | 'undo'>

function findTraces(turn: ActionTurn, op: ChartOp, index: number): Traces | undefined {
  const chartIndex = chartIndexOfAction(turn)
  // Only an opened indicator can be found by its layer. Other acts on an indicator fall through to
  // the undefined at the end.
  if (op.kind === 'indicator' && op.indicator.op === 'open') {
    const instance = instanceOfLayer(op.indicator.indicatorId, layerIdOf(turn.id))
    return instance && { objectIds: [instance.instanceId], undo: removalOf(instance.config.type, turn.id) }
  }
  if (op.kind === 'draw') {
    const ids = op.shapes.map(({ id }) => id)
    const { present, ready } = aiLayerDrawingsPresent(turn.id, chartIndex, instrumentOfAction(turn), ids)
    // An empty list tells nothing until the drawings are ready. Throwing here gives up the
    // judgement of the whole turn, as the operation would otherwise be reported as failed too
    // early.
    if (present.length === 0 && !ready) throw comeBackFirst()
    if (present.length === 0) return undefined
    const undo: ChartOpUndo = { kind: 'draw', chartIndex, ids: present }
    // With 5 shapes in the operation and 3 of them present, 2 count as skipped and the undo names
    // only the 3.
    return { objectIds: present, skippedShapes: ids.length - present.length, undo }
  }
  if (op.kind === 'indicator_note') {
    const undo = storedNotes(turn.id, op, index)
    return undo && { objectIds: undo.ids, skippedShapes: op.notes.length - undo.ids.length, undo }
  }
  return undefined
}

/**
 * What an undo needs, worked out from what the service knows. Undefined when something was changed, and nothing of it can
 * be taken back from here.
 */
export function rebuildChartOpUndo(turn: ActionTurn, action: AgentAction): ChartOpResult[] | undefined {
  const { chartOps = [], chartOpResults = [] } = action
  // Each operation needs its result, or something that was changed would go unnoticed. An action
  // with neither list passes with 0 and 0, and gives an empty array, not undefined.
  if (!turn.context || chartOpResults.length !== chartOps.length) return undefined
  // From here on every index leads to an operation, which the assertion in the loop below relies
  // on.
  if (chartOpResults.some(({ index }) => !chartOps[index])) return undefined
  const results = chartOpResults.map((result): ChartOpResult => {
    const op = chartOps[result.index]!
    if (result.status !== 'applied') return { ...result, kind: op.kind }
    const undo = undoFromReceipt({ ...turn, action }, op, result.index, result.objectIds)
    return { ...result, kind: op.kind, ...(undo ? { undo } : { unrevertable: true }) }
  })
  // One applied operation that can be undone is enough to return the list, with the others marked
  // as unrevertable. If all of them failed, nothing is marked, and the list is returned as well.
  const isElsewhere = results.some(({ unrevertable }) => unrevertable) && !results.some(isRevertable)
  return isElsewhere ? undefined : results.toSorted((a, b) => a.index - b.index)
}

function undoFromReceipt(
  turn: ActionTurn,
  op: ChartOp,
  index: number,
  objectIds: readonly string[],
): ChartOpUndo | undefined {
  const chartIndex = chartIndexOfAction(turn)
  switch (op.kind) {
    case 'indicator': {
      const { op: act, indicatorId } = op.indicator
      // The id must end in the layer of this very turn. An instance from elsewhere is not taken
      // for one that this operation added.
      const isAdded = objectIds.length === 1 && objectIds[0]!.endsWith(`#${layerIdOf(turn.id)}`)
      return act === 'open' && !isScriptIndicator(indicatorId) && isAdded ? removalOf(indicatorId, turn.id) : undefined
    }
    case 'draw': {
      const isOwn = (id: string) => turnIdOfShape(id) === turn.id && op.shapes.some((shape) => shape.id === id)
      // A single id that isn't from both this turn and this operation rules out the undo for the
      // whole operation.
      return objectIds.every(isOwn) ? { kind: 'draw', chartIndex, ids: [...objectIds] } : undefined
    }
    case 'erase': {
      const shapes = op.shapes.filter(({ id }) => objectIds.includes(id))
      // The shapes to put back come from the operation itself. If the receipt names 3 ids and only
      // 2 are found among them, there is no undo rather than half of one.
      return shapes.length === objectIds.length ? { kind: 'erase', chartIndex, shapes } : undefined
    }
    case 'indicator_note': {
      const isOwn = (id: string) => op.notes.some((note) => note.id === id)
      if (!objectIds.every(isOwn)) return undefined
      // The ids are those of the receipt. The local record adds only volumeShown, which is left
      // out when there is no such record here.
      const volumeShown = storedNotes(turn.id, op, index)?.volumeShown
      return withoutUndefined({
        kind: 'indicator_note',
        groupId: `${turn.id}:${index}`,
        ids: [...objectIds],
        volumeShown,
      })
    }
    case 'research_tool': {
      // The receipt holds ids but no earlier settings, so a changed configuration can't be put
      // back.
      if (op.op === 'configure') return undefined
      // The state before is the opposite of the act: visible after a close, hidden after an open.
      // With existed set to true, restoreResearchTool switches the entry and doesn't remove it.
      return { kind: 'research_tool', undo: { tool: op.tool, existed: true, visible: op.op === 'close' } }
    }
    default:
      return undefined
  }
}

/** The step goes by what the chart has now, since nobody knows what the other device had left. */
function removalOf(type: string, turnId: string): ChartOpUndo {
  const layerId = layerIdOf(turnId)
  const set = instanceOfLayer(type, layerId)?.config
  // Without an instance the undo has no steps. It is still an undo, so the operation doesn't count
  // as unrevertable.
  return { kind: 'indicator', steps: set ? [{ kind: 'remove_builtin', type, layerId, set }] : [] }
}

function storedNotes(turnId: string, { notes }: ChartOpOf<'indicator_note'>, index: number) {
  const groupId = `${turnId}:${index}`
  const record = aiLayerRecords().find(({ id }) => id === groupId)
  // Keeps only ids that the record and the operation share. A missing record and one without any
  // of these notes both end as undefined.
  const ids = (record?.notes ?? []).flatMap(({ id }) => (notes.some((note) => note.id === id) ? id : []))
  if (ids.length === 0) return undefined
  return withoutUndefined({ kind: 'indicator_note' as const, groupId, ids, volumeShown: record?.volumeShown })
}

function comeBackFirst(): Error {
  return new Error(t('chartAgent.chartOps.logic.resyncOnOriginalChart'))
}
