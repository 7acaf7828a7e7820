import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import type { Point } from '#chart/engine/input/pointer/Pointer.ts'
import type { PointerDrawing } from './DrawingInput.ts'
import { findDrawing, redrawDrawings, selectDrawing } from './drawingPointer.ts'

/** Drawings whose text is edited on the chart. */
const INLINE_EDITOR_TYPES = new Set(['text', 'noteText', 'callout', 'balloon'])

/** True when an editor was opened. */
export function tryOpenInlineDrawingEditorAt(context: ChartContext, point: Point): boolean {
  const drawing = findDrawing(context, point)
  if (!drawing || drawing.locked || !INLINE_EDITOR_TYPES.has(drawing.type)) return false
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

function edit(context: ChartContext, drawing: PointerDrawing): void {
  selectDrawing(context, drawing)
  context.host.onEditDrawing?.(drawing.getId())
}
