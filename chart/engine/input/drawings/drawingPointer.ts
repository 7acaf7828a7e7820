import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import type { Point, Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import { applyShiftConstraint } from '#chart/engine/input/snap/applyShiftConstraint.ts'
import type { ChartPoint } from '#chart/engine/input/snap/ChartPoint.ts'
import { applyMagnetSnap } from '#chart/engine/input/snap/magnet.ts'
import { hasDrawingTool, type PointerDrawing } from './DrawingInput.ts'

/** Where the pointer counts as being, after the magnet and Shift. */
export function snapPointer({ viewport, drawingManager: drawings }: ChartContext, pointer: Pointer): ChartPoint {
  const enabled = hasDrawingTool(drawings) || !!drawings?.isDraggingControlPoint()
  const options = { enabled, temporarilyInverted: pointer.command }
  const point = applyMagnetSnap(viewport, drawings, pointer.x, pointer.y, options)
  return applyShiftConstraint(drawings?.getActiveDrawing(), point, viewport, pointer.shift)
}

/** Lets the drawings follow the pointer, on their own canvas alone. Answers the snapped point. */
export function moveOverDrawings(context: ChartContext, pointer: Pointer): ChartPoint {
  const drawings = context.drawingManager
  const point = snapPointer(context, pointer)
  const hasChanged = drawings?.handleMouseMove(point, { axisLock: !!pointer.shift })
  // A tool's magnet hint moves without any drawing changing.
  if (hasChanged || hasDrawingTool(drawings)) context.drawingLayer.syncDrawingLayer(true)
  return point
}

export function releaseDrawings(context: ChartContext): void {
  const drawings = context.drawingManager
  if (!drawings || context._destroyed) return
  drawings.handleMouseUp()
  drawings.setMagnetSnapHint?.(null)
  redrawDrawings(context)
}

/** Heavy drawings may still stand where the last gesture left them, so all are placed anew first. */
export function projectDrawings({ drawingManager, viewport }: ChartContext): void {
  drawingManager?.syncPixelCoordinates(viewport, { skipHeavy: false })
}

export function findDrawing(context: ChartContext, { x, y }: Point): PointerDrawing | undefined {
  projectDrawings(context)
  return context.drawingManager?.hitTest(x, y) ?? undefined
}

export function selectDrawing(context: ChartContext, drawing: PointerDrawing): void {
  context.drawingManager?.selectDrawing(drawing, 'replace')
  redrawDrawings(context)
}

export function redrawDrawings(context: ChartContext): void {
  context.drawingLayer.invalidate()
  context.redraw()
}
