import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { getPlotClipRect, keepInPlot } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import { applyShiftConstraint, rebuildPointAt, type ChartPoint } from '#chart/engine/input/snap/ChartPoint.ts'
import { applyMagnetSnap } from '#chart/engine/input/snap/magnet.ts'
import { derivedSlotsOf } from '#chart/engine/series/derived/derivedAxis.ts'
import type { ViewportConfig } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { hasDrawingTool, type PointerDrawing, type SelectionOptions } from './DrawingInput.ts'

/** Drawings that are there to be read. Their text is edited on the chart. */
const TEXT_DRAWING_TYPES = new Set(['text', 'noteText', 'callout', 'balloon'])

/** Scrolling near the plot's edge speeds up from zero at the zone's inner side to the maximum at the edge. */
const EDGE_ZONE = { widthPx: 32, maxShareOfPlot: 0.1, maxPxPerFrame: 12 }

/** Returns the pointer's position after the magnet and the Shift constraint have been applied. */
export function snapPointer(context: ChartContext, pointer: Pointer): ChartPoint {
  const { viewport, drawingManager: drawings } = context
  const enabled = hasDrawingTool(drawings) || !!drawings?.isDraggingControlPoint()
  // On an axis other than time, the bar under the pointer is not the one that is painted there.
  if (derivedSlotsOf(context) || (enabled && drawings?.getToolMagnetProfile?.()?.isFreehand)) {
    drawings?.setMagnetSnapHint?.(null)
    return rebuildPointAt(viewport, pointer.x, pointer.y)
  }
  const options = { enabled, temporarilyInverted: pointer.command }
  const point = applyMagnetSnap(viewport, drawings, pointer.x, pointer.y, options)
  return applyShiftConstraint(drawings?.getActiveDrawing(), point, viewport, pointer.shift)
}

/** Returns whether the drawings have taken the press. */
export function pressOnDrawings(context: ChartContext, pointer: Pointer, options?: SelectionOptions): boolean {
  const point = rebuildPointAt(context.viewport, pointer.x, pointer.y)
  const snapped = snapPointer(context, pointer)
  return context.drawingManager?.handleMouseDown(point, { ...options, snapped }) ?? false
}

/** Passes a pointer move to the drawings and repaints only their canvas. Returns the snapped point. */
export function moveOverDrawings(context: ChartContext, pointer: Pointer): ChartPoint {
  const { drawingManager: drawings, viewport } = context
  const held = drawings?.isEditing() ? keepInPlot(viewport.getConfig(), pointer) : pointer
  const snapped = snapPointer(context, held)
  const options = { axisLock: !!pointer.shift, snapped }
  if (drawings?.handleMouseMove(rebuildPointAt(viewport, held.x, held.y), options)) redrawDrawings(context)
  return snapped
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

/** For what is about to be done to the drawing. One of several that are selected keeps the others, and speaks for all. */
export function selectDrawing(context: ChartContext, drawing: PointerDrawing): void {
  context.drawingManager?.selectDrawing(drawing, drawing.selected ? 'add' : 'replace')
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

/** Finishes the path being drawn. Returns false when there is none. */
export function finishPath(context: ChartContext): boolean {
  const drawings = context.drawingManager
  if (drawings?.getActiveDrawing()?.type !== 'path') return false
  if (drawings.finishActiveDrawing()) redrawDrawings(context)
  return true
}

/** Opens the drawing at the point. Returns false when there is none. */
export function editDrawingAt(context: ChartContext, point: Point): boolean {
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
