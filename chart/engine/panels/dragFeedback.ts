/*
 * Draws the feedback for resizing and moving panels straight onto the context's surface. One
 * function marks the dividers by their state, with fillAlong for the bands and drawResizeChevrons
 * for the arrows; the other frames a panel on the move. Both only read the drag and hover state
 * from the context.
 */
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'

/** The look of a dragged panel. Sizes are in CSS px. */
const DRAGGED = { groundAlpha: 0.1, lineWidth: 3 }
const HOVERED = { lineAlpha: 0.8, lineWidth: 2 }
/**
 * Base and tip are distances from the divider's middle: at y 100 the upper arrow runs from 95 to
 * 91, the lower from 105 to 109.
 */
const CHEVRON = { base: 5, tip: 9, halfWidth: 4 }
const GRIP = { width: 28, height: 4, radius: 2 }

const OUTLINE_COLOR = 'rgba(41, 98, 255, 0.6)'
const FILL_COLOR = 'rgba(41, 98, 255, 0.05)'

export function drawDividerInteractionStates(context: PassContext): void {
  const { ctx, subPanelDividers, subPanelResizing, hoveredSubPanelDividerIndex, mobile } = context
  const { highlight, textTertiary } = context.theme.colors
  for (const divider of subPanelDividers) {
    const x = divider.x + divider.width / 2
    const y = divider.y + divider.height / 2
    // Dragging comes before hovering, and both replace the grip that mobile dividers show at rest.
    if (divider.index === subPanelResizing?.dividerIndex) {
      fillAlong(ctx, divider, divider.height, withAlpha(highlight, DRAGGED.groundAlpha))
      fillAlong(ctx, divider, DRAGGED.lineWidth, highlight)
      drawResizeChevrons(ctx, x, y, highlight)
    } else if (divider.index === hoveredSubPanelDividerIndex) {
      fillAlong(ctx, divider, HOVERED.lineWidth, withAlpha(highlight, HOVERED.lineAlpha))
    } else if (mobile) {
      ctx.fillStyle = textTertiary
      ctx.beginPath()
      ctx.roundRect(x - GRIP.width / 2, y - GRIP.height / 2, GRIP.width, GRIP.height, GRIP.radius)
      ctx.fill()
    }
  }
}

/** Frames the panel that is being dragged to another place. */
export function drawPanelDragHighlight({ ctx, viewport, subPanels, subPanelDragging }: PassContext): void {
  // Stays undefined when nothing is dragged or the index has no panel.
  const panel = subPanelDragging && subPanels[subPanelDragging.panelIndex]
  if (!panel) return
  ctx.beginPath()
  // The 2 px stroke is centred on the path, so the inset of 1 px keeps it within the chart's
  // sides.
  ctx.rect(viewport.getConfig().padding.left + 1, panel.top, viewport.getChartWidth() - 2, panel.height)
  ctx.strokeStyle = OUTLINE_COLOR
  ctx.lineWidth = 2
  ctx.setLineDash([4, 4])
  ctx.stroke()
  ctx.fillStyle = FILL_COLOR
  ctx.fill()
}

function fillAlong(ctx: Surface, { x, y, width, height }: Rect, thickness: number, color: string): void {
  ctx.fillStyle = color
  // Centres the band in the rectangle and rounds its top to a whole CSS px: 3 px within 8 px at y
  // 100 start at 102.5, rounded to 103.
  ctx.fillRect(x, Math.round(y + (height - thickness) / 2), width, thickness)
}

function drawResizeChevrons(ctx: Surface, x: number, y: number, color: string): void {
  ctx.beginPath()
  // Both triangles join one path, and fill closes each by itself.
  for (const side of [-1, 1]) {
    ctx.moveTo(x, y + side * CHEVRON.tip)
    ctx.lineTo(x - CHEVRON.halfWidth, y + side * CHEVRON.base)
    ctx.lineTo(x + CHEVRON.halfWidth, y + side * CHEVRON.base)
  }
  ctx.fillStyle = color
  ctx.fill()
}
