/*
 * Carries a drag from the press to its end, for whole drawings or for a single handle. `beginDrag`
 * puts the drag on the board, `move` then applies each movement relative to the one before, and
 * `finish` or `cancel` takes it off again. The snapshot from the start serves both as the undo
 * step and as the state to which a cancelled drag returns.
 */
import type { Snapshot } from '#chart/drawings/history/rebaseHistorySnapshot.ts'
import { step } from '#chart/drawings/history/UndoRecorder.ts'
import type { Drag, DrawingBoard } from '#chart/drawings/manager/DrawingBoard.ts'
import { asUsersOwn } from '#chart/drawings/manager/exchange.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { markEdited, toDrawingRecord } from '#chart/drawings/model/drawingRecords.ts'
import type { DrawingScene } from '#chart/drawings/model/DrawingScene.ts'
import type { DrawingPoint } from '#chart/drawings/model/geometry.ts'
import { keepInPlot } from '#chart/engine/frames/getPlotClipRect.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'

/**
 * What was grabbed, and where. Without a `handleIndex` it is the body.
 */
interface Grip {
  drawing: DrawingObject
  at: DrawingPoint
  handleIndex?: number
  /** The first movement leaves the drawing where it is, and takes a copy along. */
  clones?: boolean
}

export function beginDrag(board: DrawingBoard, grip: Grip): void {
  board.drag = new DrawingDrag(board, grip)
  board.dragListeners.emit(true)
}

/** The undo step is recorded at the end, so that a cancelled drag and a mere click leave none. */
class DrawingDrag implements Drag {
  /**
   * Replaced by the copy alone once a cloning drag starts to move.
   */
  drawings: readonly DrawingObject[]
  readonly handleIndex: number
  private readonly before: Snapshot
  private readonly start: DrawingPoint
  /**
   * The point up to which the drawings have been moved. `start` stays put and serves only to tell
   * a click from a drag.
   */
  private last: DrawingPoint
  private hasMoved = false
  private lockedAxis: 'x' | 'y' | null = null

  constructor(
    private readonly board: DrawingBoard,
    private readonly grip: Grip,
  ) {
    this.handleIndex = grip.handleIndex ?? -1
    // A body drag takes the selection as it is now, so the caller must select before it begins the
    // drag. A handle moves its own drawing alone.
    this.drawings = this.handleIndex < 0 ? board.changeableSelection : [grip.drawing]
    this.before = board.serialize()
    // The moves are held in the plot, too, while a line that crosses the panels may be grabbed in one.
    this.last = this.start = inPlot(board.scene, grip.at)
  }

  move({ pointer, snapped, axisLock }: Parameters<Drag['move']>[0]): void {
    // The magnet must not pull a handle that was merely clicked.
    if (!this.hasMoved && isSameJson(pointer, this.start)) return
    // The body follows the bare pointer. Only a handle goes to the snapped point.
    const point = this.constrain(this.handleIndex < 0 ? pointer : snapped, axisLock)
    if (isSameJson(point, this.last)) return
    // Waiting for a real movement keeps a click from leaving a copy. The snapshot is older than
    // the copy, so one undo step covers both.
    if (!this.hasMoved && this.grip.clones) this.takeCopy()
    this.hasMoved = true
    for (const drawing of this.drawings) {
      this.moveOne(drawing, point)
      this.refresh(drawing)
    }
    // Set only after the loop, since `moveOne` measures each drawing's step from the old value.
    this.last = point
    this.board.notify()
  }

  finish(): void {
    const { board, grip, handleIndex, hasMoved } = this
    board.drag = null
    if (hasMoved && handleIndex >= 0) {
      grip.drawing.finishControlPointDrag?.(handleIndex)
      this.refresh(grip.drawing)
    }
    // A drag that ends with the drawings as they were records nothing.
    if (hasMoved && !isSameJson(this.before, board.serialize())) board.recorder.record(step('moveDrawing'), this.before)
    const press = { x: grip.at.x, y: grip.at.y, drawingId: grip.drawing.id, at: board.host.clock.now() }
    // A press that did not move is remembered, so that a quick second one nearby can pick the next
    // overlapping drawing. A real drag clears it.
    board.lastStationarySelection = hasMoved ? null : press
    board.dragListeners.emit(false)
    board.notify()
  }

  cancel(): void {
    this.board.drag = null
    this.board.restore(this.before)
    this.board.dragListeners.emit(false)
  }

  private moveOne(drawing: DrawingObject, point: DrawingPoint): void {
    const { handleIndex, last } = this
    const { scene } = this.board
    const anchor = drawing.points[handleIndex]
    // An anchor is measured from its own time and price, so it lands on the point even if it was
    // grabbed a little off. The body, and a handle that is no anchor, go by the pointer's last
    // step.
    const from = anchor ?? last
    const mapTime = scene.shiftByBars(scene.barsBetween(from.time, point.time))
    const mapPrice = scene.shiftByPrices(from.price, point.price)
    const [dx, dy] = [point.x - last.x, point.y - last.y]
    if (handleIndex < 0) drawing.moveBy(dx, dy, mapTime, mapPrice)
    else if (!anchor) drawing.moveControlPoint?.(handleIndex, dx, dy, point, mapTime, mapPrice)
    else drawing.moveAnchor(handleIndex, this.keepLockedSide({ ...point }, anchor), mapTime, mapPrice)
  }

  private refresh(drawing: DrawingObject): void {
    markEdited(drawing)
    this.board.keepInReplay(drawing)
    this.board.project(drawing)
  }

  /** With `axisLock`, the first movement chooses the axis to which the point is held. */
  private constrain(point: DrawingPoint, axisLock: boolean): DrawingPoint {
    const [dx, dy] = [Math.abs(point.x - this.last.x), Math.abs(point.y - this.last.y)]
    // Once chosen, the axis holds until `axisLock` is let go. A first step of 30 across and 12
    // down locks 'x', and a tie does too.
    if (!axisLock) this.lockedAxis = null
    else if (dx + dy > 0) this.lockedAxis ??= dx >= dy ? 'x' : 'y'
    return this.keepLockedSide(point, this.last)
  }

  /**
   * The pixel and its value are held together, y with price and x with time, so that the point
   * does not contradict itself.
   */
  private keepLockedSide(point: DrawingPoint, { x, y, time, price }: DrawingPoint): DrawingPoint {
    if (this.lockedAxis === 'x') return { ...point, y, price }
    return this.lockedAxis === 'y' ? { ...point, x, time } : point
  }

  private takeCopy(): void {
    const { board } = this
    // The copy goes through a record, and the original stays where it was.
    const copy = board.load(asUsersOwn(toDrawingRecord(this.grip.drawing)))
    board.drawings = [...board.drawings, copy]
    board.replayMadeIds?.add(copy.id)
    board.selection.select(copy)
    this.drawings = [copy]
  }
}

function inPlot({ viewport }: DrawingScene, point: DrawingPoint): DrawingPoint {
  const { x, y } = viewport ? keepInPlot(viewport.getConfig(), point) : point
  // A point already inside is returned untouched, which keeps its exact time within the bar. One
  // that was pulled in needs its time and price read anew from the new pixels.
  if (!viewport || (x === point.x && y === point.y)) return point
  return { x, y, time: viewport.indexToTime(viewport.xToIndex(x)), price: viewport.yToPrice(y) }
}
