import { crowds, FIGURE_DROP_PX } from '#chart/engine/axes/AxisLabel.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { mainPaneBottom } from '#chart/engine/frames/getPlotClipRect.ts'
import type { KeptImage } from '#chart/engine/frames/KeptImage.ts'
import type { Rect, ScratchSurface } from '#chart/engine/frames/Surface.ts'
import { crispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import type { ViewportConfig } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'

const SIZE_PX = 16
const RADIUS_PX = 3
const AXIS_INSET_PX = 5
const CENTRE_ABOVE_PANE_BOTTOM_PX = { desktop: 9, phone: 10 }
const CLEARANCE_PX = 2
const GLOW_REACH_PX = 4
const MANUAL_COLOR = '#ff9800'

/** Returns the square at the foot of the price axis that says "A" for an automatic scale and "M" for a manual one. */
export function scaleBadgeRect(config: ViewportConfig, mobile: boolean): Rect {
  const centreY = mainPaneBottom(config) - CENTRE_ABOVE_PANE_BOTTOM_PX[mobile ? 'phone' : 'desktop']
  const x = config.width - config.padding.right + AXIS_INSET_PX
  return { x, y: centreY - SIZE_PX / 2, width: SIZE_PX, height: SIZE_PX }
}

/**
 * Returns all that the badge paints. Its glow is cut off here, so that the price badge can blank it without a trace.
 */
function scaleBadgeExtent(config: ViewportConfig, mobile: boolean): Rect {
  const { x, y } = scaleBadgeRect(config, mobile)
  return {
    x: x - GLOW_REACH_PX,
    y: Math.round(y) - GLOW_REACH_PX,
    width: SIZE_PX + 2 * GLOW_REACH_PX,
    height: SIZE_PX + GLOW_REACH_PX,
  }
}

export function showsScaleBadge({ showLabels, mobile, viewport }: PassContext): boolean {
  return showLabels && !(mobile && viewport.getAutoScale())
}

/** Returns the badge's extent when one of the boxes crowds it, so that the caller can blank it. Otherwise it returns none. */
export function scaleBadgeUnder(context: PassContext, boxes: readonly Rect[]): Rect[] {
  const { viewport, mobile } = context
  const config = viewport.getConfig()
  const isCrowded = boxes.some((box) => crowds(scaleBadgeRect(config, mobile), box))
  return isCrowded && showsScaleBadge(context) ? [scaleBadgeExtent(config, mobile)] : []
}

/** Returns how far down the price axis is free of the scale badge. */
export function priceAxisBottom(context: PassContext): number {
  const config = context.viewport.getConfig()
  return showsScaleBadge(context) ? scaleBadgeRect(config, context.mobile).y - CLEARANCE_PX : mainPaneBottom(config)
}

/** The ground is copied from `image`: its glow would take a tenth of a frame's script. */
export function drawScaleBadge(context: PassContext, image: KeptImage): void {
  const { ctx, viewport, theme, mobile, pixelRatio } = context
  const config = viewport.getConfig()
  const { x, y } = scaleBadgeRect(config, mobile)
  const isAuto = viewport.getAutoScale()
  const color = isAuto ? theme.colors.highlight : MANUAL_COLOR
  const extent = scaleBadgeExtent(config, mobile)
  const [left, top] = [Math.floor(extent.x * pixelRatio), Math.floor(extent.y * pixelRatio)]
  // At a fractional pixel ratio the badge may begin within a pixel.
  const key = [color, pixelRatio, extent.x * pixelRatio - left, extent.y * pixelRatio - top].join()
  const ground = image.get(key, (surface) => {
    surface.canvas.width = Math.ceil((extent.x + extent.width) * pixelRatio) - left
    surface.canvas.height = Math.ceil((extent.y + extent.height) * pixelRatio) - top
    surface.setTransform(pixelRatio, 0, 0, pixelRatio, -left, -top)
    drawGround(surface, x, Math.round(y), color)
  })
  const { originX, originY } = crispLineMetrics(ctx)
  ctx.save()
  ctx.setTransform(1, 0, 0, 1, originX, originY)
  ctx.drawImage(ground, left, top)
  ctx.restore()

  ctx.fillStyle = color
  ctx.font = canvasFont(12, 600)
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.fillText(isAuto ? 'A' : 'M', x + SIZE_PX / 2, Math.round(y) + SIZE_PX / 2 + FIGURE_DROP_PX)
}

function drawGround(ctx: ScratchSurface, x: number, y: number, color: string): void {
  const fill = ctx.createLinearGradient(0, y, 0, y + SIZE_PX)
  fill.addColorStop(0, withAlpha(color, 0.24))
  fill.addColorStop(1, withAlpha(color, 0.1))

  ctx.fillStyle = fill
  ctx.shadowColor = color
  ctx.shadowBlur = 6
  ctx.beginPath()
  ctx.roundRect(x, y, SIZE_PX, SIZE_PX, RADIUS_PX)
  ctx.fill()
  ctx.shadowBlur = 0
  ctx.globalAlpha = 0.6
  ctx.beginPath()
  ctx.roundRect(x, y, 2, SIZE_PX, [RADIUS_PX, 0, 0, RADIUS_PX])
  ctx.fill()
}
