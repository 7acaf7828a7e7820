/*
 * Picks the cursor for a resting pointer from the drawing tool and the range selection, and puts
 * it on the canvas.
 */
import type { ChartContext } from '#chart/engine/context/ChartContext.ts'

export type Cursor = 'grab' | 'grabbing' | 'crosshair' | 'pointer' | 'move' | 'ns-resize' | 'ew-resize'

/** Over the plot, while nothing is dragged. */
export function getIdleCursor({ drawingManager, rangeSelect }: ChartContext): Cursor {
  // Without a drawing manager the tool counts as 'cursor', so only an armed range selection gives
  // the crosshair.
  const tool = drawingManager?.getCurrentTool() ?? 'cursor'
  return tool === 'cursor' && !rangeSelect.isArmed() ? 'grab' : 'crosshair'
}

export function setCursor(context: ChartContext, cursor = getIdleCursor(context)): void {
  const { style } = context.canvas
  if (style.cursor !== cursor) style.cursor = cursor
}
