import type { Point } from '#packages/core/math/Point.ts'

/** A 2D context of the page or of a worker. */
export type Surface = Omit<OffscreenCanvasRenderingContext2D, 'canvas'> & {
  readonly canvas: { readonly width: number; readonly height: number }
}

/** A surface outside the page, whose canvas may be resized at will. */
export type ScratchSurface = Omit<Surface, 'canvas'> & {
  readonly canvas: CanvasImageSource & { width: number; height: number }
}

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

/** Redirects the passes to another surface while `draw` runs. */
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

/** Clears the canvas, drops any clip or style that a failed frame left on it, and restores the scale to CSS px. */
export function clearSurface(ctx: Surface, pixelRatio: number): void {
  ctx.reset()
  // Safari's engine goes on showing the old picture after a reset alone, until something is drawn.
  ctx.clearRect(0, 0, ctx.canvas.width, ctx.canvas.height)
  ctx.scale(pixelRatio, pixelRatio)
}

/** Whether the point lies inside the rectangle or on its edge. */
export function contains(rect: Rect, { x, y }: Point): boolean {
  return x >= rect.x && x <= rect.x + rect.width && y >= rect.y && y <= rect.y + rect.height
}

/** Whether the rectangles overlap, or come closer to each other than the margin. */
export function overlaps(a: Rect, b: Rect, margin = 0): boolean {
  return (
    a.x < b.x + b.width + margin &&
    b.x < a.x + a.width + margin &&
    a.y < b.y + b.height + margin &&
    b.y < a.y + a.height + margin
  )
}

/** Returns the area that the rectangle has in common with the others, summed. */
export function overlapArea(rect: Rect, others: readonly Rect[]): number {
  let area = 0
  for (const other of others) {
    const width = Math.min(rect.x + rect.width, other.x + other.width) - Math.max(rect.x, other.x)
    const height = Math.min(rect.y + rect.height, other.y + other.height) - Math.max(rect.y, other.y)
    if (width > 0 && height > 0) area += width * height
  }
  return area
}
