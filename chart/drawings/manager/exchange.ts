// Lists of records that go into and out of the manager: stored ones, those of other charts, compositions, the AI's.
import { step, type InstrumentSnapshot } from '#chart/drawings/history/UndoRecorder.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import {
  hasUsablePoints,
  loadDrawingFromRecord,
  markEdited,
  toDrawingRecord,
} from '#chart/drawings/model/drawingRecords.ts'
import { FACTORY_STYLE } from '#chart/drawings/model/DrawingStyle.ts'
import { isAiDrawing, newDrawingId, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { DrawingBoard } from './DrawingBoard.ts'

interface ImportOptions {
  /** The list is a newer state of the same one. Undo then takes back the user's steps, but not this change. */
  preserveHistory?: boolean
  /** Whose list it is. It stays what it was when absent. */
  instrumentKey?: string
}

interface AddOptions {
  label?: string
  regenerateIds?: boolean
  selectAdded?: boolean
}

/** Replaces every drawing, without an undo step. */
export function importDrawings(
  board: DrawingBoard,
  records: readonly DrawingRecord[],
  options: ImportOptions = {},
): void {
  const { preserveHistory, instrumentKey = board.instrumentKey } = options
  board.drag?.cancel()
  board.recorder.endStep()

  board.instrumentKey = instrumentKey
  board.restore(records, { rebuild: !preserveHistory })
}

/** Undoes or redoes a step that an `onHistoryAction` listener has received. Another instrument's list is ignored. */
export function restoreGlobalHistorySnapshot(board: DrawingBoard, snapshot: InstrumentSnapshot): boolean {
  if (snapshot.instrumentKey !== board.instrumentKey) return false
  board.drag?.cancel()
  board.recorder.endStep()
  board.restore(snapshot.drawings)
  return true
}

/** Whether the snapshot would change a drawing that is held back, or bring one back that would be. */
export function changesHeldBack(board: DrawingBoard, { drawings }: InstrumentSnapshot): boolean {
  if (board.derivedAxisHidden) return true
  const isAhead = (record: DrawingRecord) => board.liesAheadOfReplay(record)
  return !!board.replayMadeIds && !isSameJson(drawings.filter(isAhead), board.serialize().filter(isAhead))
}

/** Returns only the drawings that are being dragged or placed. */
export function exportPreviewDrawings({ drag, activeDrawing }: DrawingBoard): DrawingRecord[] {
  return (activeDrawing ? [activeDrawing] : (drag?.drawings ?? [])).map(toDrawingRecord)
}

export function setRemotePreviewDrawings(board: DrawingBoard, records: readonly DrawingRecord[]): void {
  if (records.length + board.remotePreviewDrawings.length === 0) return
  board.remotePreviewDrawings = records.map((record) => board.load(record))
  board.repaint()
}

/** Adds drawings that were made elsewhere, as one undo step. Records that cannot be shown or whose id is taken are skipped. */
export function addExternalDrawings(
  board: DrawingBoard,
  records: readonly DrawingRecord[],
  options: AddOptions = {},
): DrawingObject[] {
  if (board.derivedAxisHidden) return []
  const ids = new Set(board.drawings.map(({ id }) => id))
  // They decide what a drawing says about the market. So the user's defaults, which are about looks, leave them alone.
  const { fibReverse, extendLeft, extendRight } = FACTORY_STYLE
  const added = records.flatMap((given) => {
    const record = options.regenerateIds ? asUsersOwn(given) : given
    const drawing = hasUsablePoints(record) && !ids.has(record.id) && board.createDrawing(record.type)
    if (!drawing || record.points.length < drawing.getRequiredPoints()) return []
    ids.add(record.id)
    drawing.style = { ...drawing.style, fibReverse, extendLeft, extendRight }
    loadDrawingFromRecord(drawing, record)
    // The user's defaults have filled in what the record left open, and must be saved with it.
    markEdited(drawing)
    board.project(drawing)
    return [drawing]
  })
  // A set that was saved on another timeframe would be added unseen. One with something for this timeframe stays as it is.
  if (options.regenerateIds && !added.some((drawing) => board.isOnTimeframe(drawing)))
    for (const drawing of added) board.showOnTimeframe(drawing)
  const name = options.label ? { label: options.label } : step('addExternalDrawing')
  if (!board.rearrange(name, (drawings) => [...drawings, ...added])) return []
  for (const drawing of added) board.createdListeners.emit(drawing, 'external')
  if (options.selectAdded) board.selection.selectMany(added)
  return added
}

export function addExternalDrawing(board: DrawingBoard, record: DrawingRecord): boolean {
  return addExternalDrawings(board, [record]).length > 0
}

/**
 * The record for a copy, under an id of its own. A copy of the AI's drawing leaves the AI's layer: it is saved, can be moved,
 * and keeps its label as its name.
 */
export function asUsersOwn(record: DrawingRecord): DrawingRecord {
  if (!isAiDrawing(record)) return { ...record, id: newDrawingId() }
  const { aiLabel, name = aiLabel, groupName } = record.metadata!
  const metadata = { ...(name && { name }), ...(groupName && { groupName }) }
  return { ...record, id: newDrawingId(), locked: false, metadata }
}
