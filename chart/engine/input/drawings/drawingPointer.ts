import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import { applyShiftConstraint, type ChartPoint } from '#chart/engine/input/snap/ChartPoint.ts'
import { applyMagnetSnap } from '#chart/engine/input/snap/magnet.ts'
import type { ViewportConfig } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { hasDrawingTool, type PointerDrawing } from './DrawingInput.ts'

/** Drawings that are there to be read. Their text is edited on the chart. */
const TEXT_DRAWING_TYPES = new Set(['text', 'noteText', 'callout', 'balloon'])

/** Scrolling near the plot's edge speeds up from zero at the zone's inner side to the maximum at the edge. */
const EDGE_ZONE = { widthPx: 32, maxShareOfPlot: 0.1, maxPxPerFrame: 12 }

/** Returns the pointer's position after the magnet and the Shift constraint have been applied. */
export function snapPointer({ viewport, drawingManager: drawings }: ChartContext, pointer: Pointer): ChartPoint {
  const enabled = hasDrawingTool(drawings) || !!drawings?.isDraggingControlPoint()
  const options = { enabled, temporarilyInverted: pointer.command }
  const point = applyMagnetSnap(viewport, drawings, pointer.x, pointer.y, options)
  return applyShiftConstraint(drawings?.getActiveDrawing(), point, viewport, pointer.shift)
}

/** Passes a pointer move to the drawings and repaints only their canvas. Returns the snapped point. */
export function moveOverDrawings(context: ChartContext, pointer: Pointer): ChartPoint {
  const drawings = context.drawingManager
  const point = snapPointer(context, drawings?.isEditing() ? keepInPlot(context, pointer) : pointer)
  if (drawings?.handleMouseMove(point, { axisLock: !!pointer.shift })) redrawDrawings(context)
  return point
}

export function releaseDrawings(context: ChartContext): void {
  const drawings = context.drawingManager
  if (!drawings || context._destroyed) return
  drawings.handleMouseUp()
  drawings.setMagnetSnapHint?.(null)
  redrawDrawings(context)
}

/**
 * Recomputes the screen positions of all drawings, because heavy ones may still be where the last gesture left them.
 */
export function projectDrawings({ drawingManager, viewport }: ChartContext): void {
  drawingManager?.syncPixelCoordinates(viewport, { skipHeavy: false })
}

export function findDrawing(context: ChartContext, { x, y }: Point, reachPx?: number): PointerDrawing | undefined {
  projectDrawings(context)
  return context.drawingManager?.hitTest(x, y, reachPx) ?? undefined
}

export function selectDrawing(context: ChartContext, drawing: PointerDrawing): void {
  context.drawingManager?.selectDrawing(drawing, 'replace')
  redrawDrawings(context)
}

export function isTextDrawing({ type }: PointerDrawing): boolean {
  return TEXT_DRAWING_TYPES.has(type)
}

export function redrawDrawings(context: ChartContext): void {
  context.drawingLayer.requestPaint()
}

/** Returns true when an editor was opened. */
export function tryOpenInlineDrawingEditorAt(context: ChartContext, point: Point): boolean {
  const drawing = findDrawing(context, point)
  if (!drawing || drawing.locked || !isTextDrawing(drawing)) return false
  edit(context, drawing)
  return true
}

/** Finishes the path being drawn, or opens the drawing at the point. False when there is neither. */
export function doubleClickDrawings(context: ChartContext, point: Point): boolean {
  const drawings = context.drawingManager
  if (drawings?.getCurrentTool() === 'path' && drawings.getActiveDrawing()?.type === 'path') {
    if (drawings.finishActiveDrawing()) redrawDrawings(context)
    return true
  }
  const drawing = findDrawing(context, point)
  if (drawing) edit(context, drawing)
  return !!drawing
}

/**
 * Scrolls by one frame's distance while a drawing is dragged or created near the plot's left or right edge. Returns
 * whether it scrolled.
 */
export function panAtEdge({ drawingManager: drawings, viewport, interaction }: ChartContext, x: number): boolean {
  if (!drawings?.isDragging() && !drawings?.getActiveDrawing()) return false
  const speed = edgeSpeed(x, viewport.getConfig())
  if (speed === 0) return false
  viewport.pan(speed)
  interaction.showViewChange()
  return true
}

function keepInPlot({ viewport }: ChartContext, pointer: Pointer): Pointer {
  const { x, y, width, height } = getPlotClipRect(viewport.getConfig())
  return { ...pointer, x: clamp(pointer.x, x, x + width), y: clamp(pointer.y, y, y + height) }
}

function edit(context: ChartContext, drawing: PointerDrawing): void {
  selectDrawing(context, drawing)
  context.host.onEditDrawing?.(drawing.getId())
}

function edgeSpeed(x: number, config: ViewportConfig): number {
  const { x: left, width } = getPlotClipRect(config)
  const zonePx = Math.min(EDGE_ZONE.widthPx, width * EDGE_ZONE.maxShareOfPlot)
  if (zonePx === 0) return 0
  const depth = (insidePx: number) => clamp(1 - insidePx / zonePx, 0, 1)
  return (depth(x - left) - depth(left + width - x)) * EDGE_ZONE.maxPxPerFrame
}
