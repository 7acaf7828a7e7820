import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { crispLineMetrics } from './crispLineMetrics.ts'

export interface HairlineStyle {
  /** The line's width in CSS px. */
  width?: number
  alpha?: number
  dash?: readonly number[]
}

/**
 * Sets the surface up for a thin line and begins a path, to which the result adds shapes on whole device pixels.
 * The caller chooses the colour, strokes, and restores the surface.
 */
export function beginHairline(ctx: Surface, { width = 1, alpha = 1, dash = [] }: HairlineStyle = {}) {
  const metrics = crispLineMetrics(ctx)
  const { cssWidth, deviceWidth, alphaScale } = metrics.lineWidth(width)
  ctx.lineWidth = cssWidth
  ctx.globalAlpha = Math.min(1, alpha * alphaScale)
  ctx.setLineDash(dash)
  ctx.beginPath()
  return {
    horizontal(y: number, left: number, right: number): void {
      const snapped = metrics.lineY(y, deviceWidth)
      ctx.moveTo(metrics.edgeX(left), snapped)
      ctx.lineTo(metrics.edgeX(right), snapped)
    },
    vertical(x: number, top: number, bottom: number): void {
      const snapped = metrics.lineX(x, deviceWidth)
      ctx.moveTo(snapped, metrics.edgeY(top))
      ctx.lineTo(snapped, metrics.edgeY(bottom))
    },
    /** Adds a rectangle's outline, which runs inside its edge. */
    box(rect: Rect, radius = 0): void {
      const left = metrics.edgeX(rect.x) + cssWidth / 2
      const top = metrics.edgeY(rect.y) + cssWidth / 2
      const right = metrics.edgeX(rect.x + rect.width) - cssWidth / 2
      const bottom = metrics.edgeY(rect.y + rect.height) - cssWidth / 2
      ctx.roundRect(left, top, right - left, bottom - top, radius)
    },
  }
}
