import type { Point } from '#packages/core/math/Point.ts'

/** A 2D context of the page or of a worker. */
export type Surface = Omit<OffscreenCanvasRenderingContext2D, 'canvas'> & {
  readonly canvas: { readonly width: number; readonly height: number }
}

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

/** Points the passes at another canvas for the length of `draw`. */
export function drawOn(context: { ctx: Surface }, surface: Surface, draw: () => void): void {
  const previous = context.ctx
  context.ctx = surface
  try {
    draw()
  } finally {
    context.ctx = previous
  }
}

/**
 * Clips to the rectangles, widened to whole device pixels: an edge that cut through a pixel would blend
 * the new frame with the old one.
 */
export function clipTo(ctx: Surface, rects: readonly Rect[], pixelRatio: number): void {
  ctx.beginPath()
  for (const { x, y, width, height } of rects) {
    const left = Math.floor(x * pixelRatio)
    const top = Math.floor(y * pixelRatio)
    const right = Math.ceil((x + width) * pixelRatio)
    const bottom = Math.ceil((y + height) * pixelRatio)
    ctx.rect(left / pixelRatio, top / pixelRatio, (right - left) / pixelRatio, (bottom - top) / pixelRatio)
  }
  ctx.clip()
  ctx.beginPath()
}

/** Empties the canvas, drops any clip or style that a failed frame left on it, and counts in CSS px again. */
export function clearSurface(ctx: Surface, pixelRatio: number): void {
  ctx.reset()
  ctx.scale(pixelRatio, pixelRatio)
}

/** Whether the point lies inside the rectangle or on its edge. */
export function contains(rect: Rect, { x, y }: Point): boolean {
  return x >= rect.x && x <= rect.x + rect.width && y >= rect.y && y <= rect.y + rect.height
}
