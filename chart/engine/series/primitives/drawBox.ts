import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { beginHairline } from './beginHairline.ts'

/** The style of a box. Lengths are in CSS px. */
export interface BoxStyle {
  radius: number
  fill: string
  fillAlpha: number
  border: string
  borderAlpha?: number
  borderWidth?: number
}

/**
 * Draws a text's background: a rounded box with a crisp outline inside its edge. It leaves the surface's alpha at 1.
 */
export function drawBox(ctx: Surface, rect: Rect, style: BoxStyle): void {
  beginHairline(ctx, { width: style.borderWidth, alpha: style.borderAlpha }).box(rect, style.radius)
  const borderAlpha = ctx.globalAlpha
  ctx.globalAlpha = style.fillAlpha
  ctx.fillStyle = style.fill
  ctx.fill()
  ctx.globalAlpha = borderAlpha
  ctx.strokeStyle = style.border
  ctx.stroke()
  ctx.globalAlpha = 1
}
