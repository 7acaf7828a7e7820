// Deleting, hiding, locking and copying any number of drawings, each as one undo step.
import { cancelActiveDrawing } from '#chart/drawings/editing/placing.ts'
import { step, type StepName } from '#chart/drawings/history/UndoRecorder.ts'
import { sizingForLot } from '#chart/drawings/measures/positionSizing.ts'
import { HIT_TOLERANCE_PX, type DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { markEdited, toDrawingRecord } from '#chart/drawings/model/drawingRecords.ts'
import { newDrawingId, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import type { DrawingBoard } from './DrawingBoard.ts'

/** A copy lies one bar to the right, and this far above or below. */
const COPY_OFFSET_PX = 12
/** The least step in price, for a copy whose pixels are not known. */
const MIN_PRICE_OFFSET = 0.01

/** A lock does not prevent it. */
export function deleteById(board: DrawingBoard, id: string): boolean {
  return deleteByIds(board, [id])
}

export function deleteByIds(board: DrawingBoard, ids: readonly string[]): boolean {
  const doomed = board.findAll(ids)
  return remove(board, doomed, step(doomed.length > 1 ? 'deleteSelectedDrawings' : 'deleteDrawing'))
}

/** Deletes the selected drawings, except those that are locked or hidden. */
export function deleteSelected(board: DrawingBoard): boolean {
  const ids = board.changeableSelection.map(({ id }) => id)
  if (!deleteByIds(board, ids)) return false
  board.selection.select(null)
  return true
}

export function clearAll(board: DrawingBoard): boolean {
  cancelActiveDrawing(board)
  return remove(board, board.reachable, step('clearDrawings'))
}

export function removeDrawingsBySource(board: DrawingBoard, source: string): number {
  const doomed = ofSource(board, source)
  remove(board, doomed, step('deleteExternalDrawing'))
  return doomed.length
}

/** The drawings were named one by one, so they stay selected, and the same button shows them again. */
export function setVisibleByIds(board: DrawingBoard, ids: readonly string[], visible: boolean): boolean {
  const drawings = board.findAll(ids)
  const name = step(drawings.length > 1 ? 'toggleVisibilityBulk' : 'toggleDrawingVisibility')
  return setVisible(board, drawings, visible, name) > 0
}

export function setAllVisible(board: DrawingBoard, visible: boolean): boolean {
  return setGroupVisible(board, board.reachable, visible) > 0
}

export function setDrawingsVisibleBySource(board: DrawingBoard, source: string, visible: boolean): number {
  return setGroupVisible(board, ofSource(board, source), visible)
}

export function setLockedByIds(board: DrawingBoard, ids: readonly string[], locked: boolean): boolean {
  const drawings = board.findAll(ids)
  const name = step(drawings.length > 1 ? 'toggleLockBulk' : 'toggleDrawingLock')
  return board.edit(drawings, name, (drawing) => (drawing.locked = locked)) > 0
}

export function setAllLocked(board: DrawingBoard, locked: boolean): boolean {
  return board.edit(board.reachable, step('toggleDrawingsLockBulk'), (drawing) => (drawing.locked = locked)) > 0
}

export function duplicateSelected(board: DrawingBoard): boolean {
  return addCopies(board, copyableSelection(board).map(toDrawingRecord), step('copyDrawing')).length > 0
}

export function copySelected(board: DrawingBoard): void {
  const selected = copyableSelection(board)
  if (selected.length === 0) return
  fillClipboard(board, selected)
  board.clipboardListeners.emit()
}

/** The copies take the clipboard's place, so that pasting again does not put one exactly on the other. */
export function pasteClipboard(board: DrawingBoard): boolean {
  const copies = addCopies(board, board.clipboard, step('pasteDrawing'), board.clipboardLotSize)
  if (copies.length > 0) fillClipboard(board, copies)
  return copies.length > 0
}

/** Hidden drawings are left out, or their copies would appear beside the meant ones. A hidden one alone is meant itself. */
function copyableSelection({ shownSelection, selection }: DrawingBoard): readonly DrawingObject[] {
  return shownSelection.length > 0 ? shownSelection : selection.getSelected()
}

function fillClipboard(board: DrawingBoard, drawings: readonly DrawingObject[]): void {
  board.clipboard = drawings.map(toDrawingRecord)
  board.clipboardLotSize = board.lotSize
}

function remove(board: DrawingBoard, drawings: readonly DrawingObject[], name: StepName): boolean {
  const doomed = new Set(drawings)
  return board.rearrange(name, (all) => all.filter((drawing) => !doomed.has(drawing)))
}

/** A drawing that was hidden along with others is no longer selected, or its tools would stay in the chart. */
function setGroupVisible(board: DrawingBoard, drawings: readonly DrawingObject[], visible: boolean): number {
  const count = setVisible(board, drawings, visible, step('toggleDrawingsVisibilityBulk'))
  if (!visible) board.forgetUnless((drawing) => drawing.visible)
  return count
}

function setVisible(board: DrawingBoard, drawings: readonly DrawingObject[], visible: boolean, name: StepName): number {
  board.remotePreviewDrawings = []
  board.repaint()
  return board.edit(drawings, name, (drawing) => (drawing.visible = visible))
}

function ofSource(board: DrawingBoard, source: string): DrawingObject[] {
  return board.reachable.filter(({ metadata }) => metadata?.source === source)
}

function addCopies(
  board: DrawingBoard,
  records: readonly DrawingRecord[],
  name: StepName,
  lotSize = board.lotSize,
): DrawingObject[] {
  if (board.derivedAxisHidden) return []
  const copies = records.map((record) => createOffsetCopy(board, record))
  // A position that comes from a coin would otherwise propose parts of a share.
  if (lotSize !== board.lotSize) for (const copy of copies) copy.updateConfig?.(sizingForLot(board.lotSize))
  bringIntoView(board, copies)
  if (board.rearrange(name, (drawings) => [...drawings, ...copies])) board.selection.selectMany(copies)
  return copies
}

/**
 * Moves copies that lie out of sight to the plot's middle, together: the clipboard may come from other prices. Heights stay
 * the same in percent, since a line over 60 yuan of one share would stand upright on one that costs 6.
 */
function bringIntoView(board: DrawingBoard, copies: readonly DrawingObject[]): void {
  const { scene } = board
  const { x, y, width, height } = scene.plot
  const anchors = copies.flatMap(({ points }) => points)
  const isBeside = anchors.every((anchor) => anchor.x < x) || anchors.every((anchor) => anchor.x > x + width)
  const isBeyond = anchors.every((anchor) => anchor.y < y) || anchors.every((anchor) => anchor.y > y + height)
  if (anchors.length === 0 || (!isBeside && !isBeyond) || copies.some((copy) => reachesInto(board, copy))) return
  const middle = scene.pointUnder({ x: x + width / 2, y: y + height / 2 })
  const [times, prices] = [anchors.map(({ time }) => time), anchors.map(({ price }) => price)]
  const first = Math.min(...times)
  const bars = scene.barsBetween(first, middle.time) - Math.round(scene.barsBetween(first, Math.max(...times)) / 2)
  const price = (Math.min(...prices) + Math.max(...prices)) / 2
  const mapPrice =
    price > 0 && middle.price > 0
      ? (own: number) => own * (middle.price / price)
      : scene.shiftByPrices(price, middle.price)
  for (const copy of copies) {
    copy.moveBy(0, 0, scene.shiftByBars(isBeside ? bars : 0), isBeyond ? mapPrice : (own) => own)
    markEdited(copy)
    board.project(copy)
  }
}

/** Whether a drawing whose anchors lie out of sight can be seen, as a ray can: it then crosses the edge of the plot. */
function reachesInto({ scene }: DrawingBoard, drawing: DrawingObject): boolean {
  const [inset, step] = [HIT_TOLERANCE_PX, 2 * HIT_TOLERANCE_PX]
  const [left, top] = [scene.plot.x + inset, scene.plot.y + inset]
  const [right, bottom] = [scene.plot.x + scene.plot.width - inset, scene.plot.y + scene.plot.height - inset]
  const isHit = (x: number, y: number) => !drawing.hasFailed && drawing.hitTest(x, y)
  for (let x = left; x <= right; x += step) if (isHit(x, top) || isHit(x, bottom)) return true
  for (let y = top; y <= bottom; y += step) if (isHit(left, y) || isHit(right, y)) return true
  return false
}

function createOffsetCopy(board: DrawingBoard, { metadata: _name, ...record }: DrawingRecord): DrawingObject {
  const { scene } = board
  const copy = board.load({ ...record, id: newDrawingId(), visible: true, locked: false })
  if (!board.isOnTimeframe(copy)) board.showOnTimeframe(copy)
  const [first, last] = [copy.points[0], copy.points.at(-1)]
  if (!first || !last) return copy
  // Moved to the right and up, the copy of a rising line would come to lie on the line.
  const isRising = (last.x - first.x) * (last.y - first.y) < 0
  const besidePrice = scene.yToPrice(first.y + (isRising ? COPY_OFFSET_PX : -COPY_OFFSET_PX))
  const price = Number.isFinite(besidePrice) ? besidePrice : first.price + MIN_PRICE_OFFSET
  copy.moveBy(0, 0, scene.shiftByBars(1), scene.shiftByPrices(first.price, price))
  markEdited(copy)
  board.project(copy)
  return copy
}
