// Placing a new drawing, press by press, with a drawing tool in hand.
import { t } from '#app/i18n/i18n.ts'
import { createDrawingByType } from '#chart/drawings/catalogue/createDrawingByType.ts'
import { drawingToolLabelKey } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { step } from '#chart/drawings/history/UndoRecorder.ts'
import type { DrawingBoard } from '#chart/drawings/manager/DrawingBoard.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { markEdited } from '#chart/drawings/model/drawingRecords.ts'
import type { DrawingPoint } from '#chart/drawings/model/geometry.ts'
import { contains } from '#chart/engine/frames/Surface.ts'
import type { Point } from '#packages/core/math/Point.ts'

export const LEGACY_HIDDEN_TEXT_TOOLS: ReadonlySet<string> = new Set(['priceLabel', 'balloon'])

interface DrawingGuideInfo {
  toolName: string
  currentPoints: number
  requiredPoints: number
}

/** The caller has chosen the tool, so the tool's listener is not told. */
export function setCurrentTool(board: DrawingBoard, tool: string): void {
  if (tool === board.currentTool) return
  cancelActiveDrawing(board)
  board.setHover(null)
  board.magnetSnapHint = null
  if (LEGACY_HIDDEN_TEXT_TOOLS.has(tool)) board.switchTool('cursor')
  else board.currentTool = tool
  board.repaint()
}

/** Returns whether the press at `pointer` was taken. The point that it places may lie outside the plot. */
export function placePoint(board: DrawingBoard, point: DrawingPoint, pointer: Point): boolean {
  if (board.derivedAxisHidden) {
    cancelActiveDrawing(board)
    board.switchTool('cursor')
    return false
  }
  if (!contains(board.scene.plot, pointer) || !Number.isFinite(point.time + point.price)) return false
  if (repeatsPoint(board.activeDrawing, point)) return true
  const isComplete = board.activeDrawing ? board.activeDrawing.addPoint(point) : startDrawing(board, point)
  if (!board.activeDrawing) return false
  if (isComplete) finishActiveDrawing(board)
  else showActiveDrawing(board)
  return true
}

/**
 * The second press of a double click would end a line where it began. On a path it is the one that ends it. Their bars are
 * compared, since a point moves from where it was pressed to the middle of its bar.
 */
function repeatsPoint(drawing: DrawingObject | null, { time, y }: DrawingPoint): boolean {
  const last = drawing?.points[drawing.getConfirmedPointCount() - 1]
  return !!last && drawing!.type !== 'path' && last.time === time && Math.round(last.y) === Math.round(y)
}

export function followPointer(board: DrawingBoard, point: DrawingPoint): void {
  board.activeDrawing?.updateLastPoint(point)
  showActiveDrawing(board)
}

/** Returns false when nothing is being placed. */
export function finishActiveDrawing(board: DrawingBoard): boolean {
  const drawing = board.activeDrawing
  if (!drawing) return false
  board.activeDrawing = null
  drawing.finishDrawing()
  markEdited(drawing)
  board.project(drawing)
  board.rearrange(step('addDrawing'), (drawings) => [...drawings, drawing])
  board.selection.select(drawing)
  if (!board.stayDrawingMode) board.switchTool('cursor')
  board.createdListeners.emit(drawing, 'pointer')
  return true
}

export function cancelActiveDrawing(board: DrawingBoard): void {
  if (!board.activeDrawing) return
  board.activeDrawing.cancelDrawing()
  board.activeDrawing = null
  board.notify()
}

/** Returns null when the current tool draws nothing. */
export function getDrawingGuideInfo({ activeDrawing, currentTool }: DrawingBoard): DrawingGuideInfo | null {
  const drawing = activeDrawing ?? createDrawingByType(currentTool)
  if (!drawing) return null
  return {
    toolName: t(drawingToolLabelKey(drawing.type)),
    currentPoints: drawing.getConfirmedPointCount(),
    requiredPoints: drawing.getRequiredPoints(),
  }
}

/** Returns whether the one press has completed it. */
function startDrawing(board: DrawingBoard, point: DrawingPoint): boolean {
  const drawing = (board.activeDrawing = board.createDrawing(board.currentTool))
  if (!drawing) return false
  if (board.timeframeScope === 'current') {
    drawing.style = { ...drawing.style, timeframeVisibility: { '*': false, [board.host.currentTimeframe]: true } }
  }
  board.selection.select(null)
  drawing.startDrawing(point)
  return drawing.completesOn === 'press'
}

function showActiveDrawing(board: DrawingBoard): void {
  if (!board.activeDrawing) return
  markEdited(board.activeDrawing)
  board.project(board.activeDrawing)
  board.notify()
}
