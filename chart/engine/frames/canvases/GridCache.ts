import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { drawGround } from '#chart/engine/frames/layers/drawFrame.ts'
import { clearSurface, drawOn } from '#chart/engine/frames/Surface.ts'
import type { CanvasLayer } from './CanvasManager.ts'

/**
 * Background, grid and axes as a picture, for the partial frames between two full ones. Full frames draw them
 * directly: during a pan a cached picture would be stale every time, and copying it would come on top.
 */
export class GridCache {
  private isCurrent = false

  constructor(private readonly layer: CanvasLayer) {}

  invalidate(): void {
    this.isCurrent = false
  }

  paint(context: PassContext): void {
    const { ctx, pixelRatio } = context
    const { canvas } = this.layer
    if (!this.isCurrent) {
      if (canvas.width !== ctx.canvas.width) canvas.width = ctx.canvas.width
      if (canvas.height !== ctx.canvas.height) canvas.height = ctx.canvas.height
      clearSurface(this.layer.ctx, pixelRatio)
      drawOn(context, this.layer.ctx, () => drawGround(context))
      this.isCurrent = true
    }
    ctx.save()
    ctx.resetTransform()
    ctx.drawImage(canvas, 0, 0)
    ctx.restore()
  }
}
