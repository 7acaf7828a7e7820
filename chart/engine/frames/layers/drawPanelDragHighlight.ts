/*
 * Draws a dashed, lightly tinted box over the dragged panel, or nothing when the drag's index
 * matches no panel.
 */
import type { PassContext } from '#chart/engine/context/PassContext.ts'

const OUTLINE_COLOR = 'rgba(41, 98, 255, 0.6)'
const FILL_COLOR = 'rgba(41, 98, 255, 0.05)'

/** Frames the panel that is being dragged to another place. */
export function drawPanelDragHighlight({ ctx, viewport, subPanels, subPanelDragging }: PassContext): void {
  const panel = subPanelDragging && subPanels[subPanelDragging.panelIndex]
  if (!panel) return
  ctx.beginPath()
  ctx.rect(viewport.getConfig().padding.left + 1, panel.top, viewport.getChartWidth() - 2, panel.height)
  ctx.strokeStyle = OUTLINE_COLOR
  ctx.lineWidth = 2
  // The dash pattern stays set on the context afterwards, because nothing here restores it.
  ctx.setLineDash([4, 4])
  ctx.stroke()
  ctx.fillStyle = FILL_COLOR
  ctx.fill()
}
