// Finding drawings by where they are: under the pointer, in a marquee, or as targets of the magnet.
import type { DrawingBoard } from '#chart/drawings/manager/DrawingBoard.ts'
import { HIT_TOLERANCE_PX, type DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { boundsOverlap, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import { contains } from '#chart/engine/frames/Surface.ts'
import type { DrawingSnapCandidate } from '#chart/engine/input/snap/findNearestSnapTarget.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'

const SNAP_REACH_PX = 12
/** A smaller marquee is a click on the empty chart. */
const MIN_MARQUEE_PX = 4

/** Returns the drawings at the point, topmost first. */
export function hitTestAll(board: DrawingBoard, x: number, y: number, tolerancePx = HIT_TOLERANCE_PX): DrawingObject[] {
  const isHit = (drawing: DrawingObject) => canReach(board, drawing, { x, y }) && drawing.hitTest(x, y, tolerancePx)
  return drawingsNear(board, { x, y }, tolerancePx).filter(isHit).reverse()
}

export function hitTest(board: DrawingBoard, x: number, y: number, tolerancePx?: number): DrawingObject | null {
  return hitTestAll(board, x, y, tolerancePx)[0] ?? null
}

/** Whether the drawing shows at that place of the canvas at all. */
export function canReach(board: DrawingBoard, drawing: DrawingObject, point: Point): boolean {
  const { plot, plotWithPanels } = board.scene
  return board.isShown(drawing) && contains(drawing.crossesPanels ? plotWithPanels : plot, point)
}

/** The anchors near a point, without those of what is being dragged: a handle would stick to itself. */
export function getDrawingSnapCandidates(board: DrawingBoard, x: number, y: number): DrawingSnapCandidate[] {
  return drawingsNear(board, { x, y }, SNAP_REACH_PX)
    .filter((drawing) => board.isShown(drawing) && !board.drag?.drawings.includes(drawing))
    .flatMap(({ points, computedPrice }) => points.map((point) => ({ ...point, price: computedPrice ?? point.price })))
    .filter((anchor) => distance(anchor, { x, y }) <= SNAP_REACH_PX)
}

export function beginMarquee(board: DrawingBoard, x: number, y: number): void {
  board.marquee = { x1: x, y1: y, x2: x, y2: y }
}

export function updateMarquee(board: DrawingBoard, x: number, y: number): void {
  board.marquee &&= { ...board.marquee, x2: x, y2: y }
  board.repaint()
}

export function commitMarquee(board: DrawingBoard, mode: 'intersect' | 'contain' = 'intersect'): boolean {
  if (!board.marquee) return false
  const { x1, y1, x2, y2 } = board.marquee
  board.marquee = null
  const area = { minX: Math.min(x1, x2), maxX: Math.max(x1, x2), minY: Math.min(y1, y2), maxY: Math.max(y1, y2) }
  const isClick = area.maxX - area.minX < MIN_MARQUEE_PX && area.maxY - area.minY < MIN_MARQUEE_PX
  const isCaught = (drawing: DrawingObject) => {
    const bounds = !drawing.locked && board.isShown(drawing) && drawing.getVisualBounds()
    return !!bounds && (mode === 'contain' ? liesWithin(bounds, area) : boundsOverlap(bounds, area))
  }
  board.selection.selectMany(isClick ? [] : board.drawings.filter(isCaught))
  board.notify()
  return true
}

function drawingsNear(board: DrawingBoard, point: Point, reachPx: number): readonly DrawingObject[] {
  return board.spatialIndex.near(point, reachPx, board.drawings, board.scene.plotWithPanels)
}

function liesWithin(inner: DrawingBounds, outer: DrawingBounds): boolean {
  return inner.minX >= outer.minX && inner.maxX <= outer.maxX && inner.minY >= outer.minY && inner.maxY <= outer.maxY
}
