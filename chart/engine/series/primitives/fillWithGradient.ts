import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { BoundedCache } from '#packages/core/records/BoundedCache.ts'

/**
 * The cached gradients run from 0 to 1 and are stretched over their box. Creating one costs more than drawing a label.
 */
const unitGradients = new BoundedCache<CanvasGradient>(64)

/** Fills the current path with a gradient that runs across the box, from its left or its top edge. */
export function fillWithGradient(ctx: Surface, box: Rect, direction: 'right' | 'down', from: string, to: string): void {
  const key = `${direction}|${from}|${to}`
  let gradient = unitGradients.get(key)
  if (!gradient) {
    gradient = direction === 'right' ? ctx.createLinearGradient(0, 0, 1, 0) : ctx.createLinearGradient(0, 0, 0, 1)
    gradient.addColorStop(0, from)
    gradient.addColorStop(1, to)
    unitGradients.set(key, gradient)
  }
  ctx.save()
  ctx.transform(box.width, 0, 0, box.height, box.x, box.y)
  ctx.fillStyle = gradient
  ctx.fill()
  ctx.restore()
}
