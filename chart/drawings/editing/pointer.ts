// Hands each press, move and release to what it is meant for: the placement, a drag, the selection or the hover.
import type { DrawingBoard } from '#chart/drawings/manager/DrawingBoard.ts'
import { HANDLE_TOLERANCE_PX, HIT_TOLERANCE_PX, type DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import type { DrawingPoint } from '#chart/drawings/model/geometry.ts'
import { canReach, hitTest, hitTestAll } from '#chart/drawings/selection/picking.ts'
import type { MoveOptions, PressOptions, SelectionOptions } from '#chart/engine/input/drawings/DrawingInput.ts'
import { isPointerTool } from '#packages/core/drawings/DrawingRecord.ts'
import { distance } from '#packages/core/math/Point.ts'
import { beginDrag } from './DrawingDrag.ts'
import { cancelActiveDrawing, finishActiveDrawing, followPointer, placePoint } from './placing.ts'

const MOUSE_REACH = { bodyPx: HIT_TOLERANCE_PX, handlePx: HANDLE_TOLERANCE_PX }
/** A second press this soon and this near picks the next of the drawings that overlap there. */
const CYCLE = { withinMs: 600, withinPx: 6 }

/** Returns whether the press was taken. */
export function handleMouseDown(board: DrawingBoard, pointer: DrawingPoint, options: PressOptions = {}): boolean {
  const point = copyOf(pointer)
  board.drag?.finish()
  if (board.remotePreviewDrawings.length > 0) board.repaint()
  board.remotePreviewDrawings = []
  if (!isPointerTool(board.currentTool)) return placePoint(board, copyOf(options.snapped ?? pointer), pointer)
  return (!options.toggleSelection && grabPrimary(board, point, options)) || pick(board, point, options)
}

/** Returns whether anything has changed. */
export function handleMouseMove(
  board: DrawingBoard,
  pointer: DrawingPoint,
  { axisLock = false, snapped = pointer }: MoveOptions = {},
): boolean {
  if (!board.drag && !board.activeDrawing) return hoverAt(board, pointer)
  if (!Number.isFinite(pointer.time + pointer.price + snapped.time + snapped.price)) return false
  if (board.drag) board.drag.move({ pointer: copyOf(pointer), snapped: copyOf(snapped), axisLock })
  else followPointer(board, copyOf(snapped))
  return true
}

export function handleMouseUp(board: DrawingBoard): void {
  if (board.drag) board.drag.finish()
  // A stroke of one point could be neither seen nor hit. The tool stays in hand for another try.
  else if (board.activeDrawing?.pathPoints?.length === 1) cancelActiveDrawing(board)
  else if (board.activeDrawing?.completesOn === 'release') finishActiveDrawing(board)
}

/** For a page that goes out of view, or a chart that leaves its instrument: a drag is kept, a placement given up. */
export function endEditing(board: DrawingBoard): void {
  board.drag?.finish()
  if (!board.activeDrawing) return
  cancelActiveDrawing(board)
  board.switchTool('cursor')
}

/** Takes back the drag or the placement under way. Returns false when there is neither. */
export function cancelEditing(board: DrawingBoard): boolean {
  const wasEditing = !!board.drag || !!board.activeDrawing
  board.drag?.cancel()
  cancelActiveDrawing(board)
  return wasEditing
}

/** The primary drawing goes before those that lie over it, and only it has handles to grab. */
function grabPrimary(board: DrawingBoard, at: DrawingPoint, options: SelectionOptions): boolean {
  const { bodyPx, handlePx } = options.reach ?? MOUSE_REACH
  const drawing = editablePrimaryAt(board, at)
  if (!drawing) return false
  const handleIndex = drawing.hitTestControlPoint(at.x, at.y, handlePx)
  const isAnchor = handleIndex >= 0 && handleIndex < drawing.points.length
  const isOnBody = drawing.hitTest(at.x, at.y, bodyPx)
  // The middle of a line is a handle too, and the place where people take hold of it to make a copy.
  if (handleIndex >= 0 && (isAnchor || !isOnBody || !options.cloneOnDrag)) {
    beginDrag(board, { drawing, at, handleIndex })
    return true
  }
  if (!isOnBody) return false
  const next = options.cycleOverlaps ? nextOverlapping(board, drawing, at, bodyPx) : undefined
  if (next) board.selection.select(next)
  beginDrag(board, { drawing: next ?? drawing, at, clones: !!options.cloneOnDrag })
  return true
}

function nextOverlapping(board: DrawingBoard, primary: DrawingObject, at: DrawingPoint, reachPx: number) {
  const last = board.lastStationarySelection
  if (last?.drawingId !== primary.id) return undefined
  if (board.host.clock.now() - last.at > CYCLE.withinMs || distance(last, at) > CYCLE.withinPx) return undefined
  const overlapping = hitTestAll(board, at.x, at.y, reachPx).filter(({ locked }) => !locked)
  return overlapping[(overlapping.indexOf(primary) + 1) % overlapping.length]
}

function pick(board: DrawingBoard, at: DrawingPoint, options: SelectionOptions): boolean {
  const { toggleSelection, addToSelection, cloneOnDrag, reach } = options
  const drawing = hitTest(board, at.x, at.y, reach?.bodyPx)
  if (drawing?.locked) {
    if (!toggleSelection && !addToSelection) board.selection.select(null)
    return false
  }
  // A plain press on one of several selected drawings keeps the others, so that they can be dragged together.
  const mode = toggleSelection ? 'toggle' : addToSelection || drawing?.selected ? 'add' : 'replace'
  board.selection.select(drawing, mode)
  if (drawing?.selected) beginDrag(board, { drawing, at, clones: !!cloneOnDrag && mode === 'replace' })
  return drawing !== null
}

function hoverAt(board: DrawingBoard, point: DrawingPoint): boolean {
  if (!isPointerTool(board.currentTool)) return false
  const primary = editablePrimaryAt(board, point)
  const index = primary?.hitTestControlPoint(point.x, point.y, HANDLE_TOLERANCE_PX) ?? -1
  return index >= 0 ? board.setHover(primary, index) : board.setHover(hitTest(board, point.x, point.y))
}

function editablePrimaryAt(board: DrawingBoard, point: DrawingPoint): DrawingObject | null {
  const primary = board.selection.current
  return primary && !primary.locked && canReach(board, primary, point) ? primary : null
}

/** The engine's points carry more fields, which must not end up in a drawing. */
function copyOf({ time, price, x, y }: DrawingPoint): DrawingPoint {
  return { time, price, x, y }
}
