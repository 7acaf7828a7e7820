import type { Surface } from '#chart/engine/frames/Surface.ts'
import { parseRgba, withAlpha } from '#packages/core/theme/colorText.ts'

export interface Ink {
  color: string
  /** Replaces the colour's own alpha. */
  alpha?: number
}

/**
 * Calls `fill` with the colour to use. A named colour cannot be given an alpha, so the surface's `globalAlpha` is set
 * instead.
 */
export function withInk(ctx: Surface, { color, alpha }: Ink, fill: (color: string) => void): void {
  if (alpha === undefined) return fill(color)
  if (parseRgba(color)) return fill(withAlpha(color, alpha))
  ctx.globalAlpha = alpha
  fill(color)
  ctx.globalAlpha = 1
}

export function fillPath(ctx: Surface, ink: Ink): void {
  withInk(ctx, ink, (color) => {
    ctx.fillStyle = color
    ctx.fill()
  })
}
