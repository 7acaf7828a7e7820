import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { Point } from '#packages/core/math/Point.ts'

/** The mouse or a finger, in the canvas's CSS px. For a finger the modifier keys are absent. */
export interface Pointer extends Point {
  /** True while Ctrl or Cmd is held. */
  command?: boolean
  shift?: boolean
  alt?: boolean
}

export type Cursor = 'grab' | 'grabbing' | 'crosshair' | 'pointer' | 'move' | 'ns-resize' | 'ew-resize'

/** Returns the cursor over the plot while nothing is dragged. */
export function getIdleCursor({ drawingManager, rangeSelect }: ChartContext): Cursor {
  const tool = drawingManager?.getCurrentTool() ?? 'cursor'
  return tool === 'cursor' && !rangeSelect.isArmed() ? 'grab' : 'crosshair'
}

export function setCursor(context: ChartContext, cursor = getIdleCursor(context)): void {
  const { style } = context.canvas
  if (style.cursor !== cursor) style.cursor = cursor
}
