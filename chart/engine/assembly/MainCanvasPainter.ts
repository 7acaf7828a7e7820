import { clearSurface, clipTo, drawOn, type Rect, type Surface } from '#chart/engine/frames/Surface.ts'
import type { FrameContext } from './createChartRenderers.ts'
import { drawLayers, type Layer } from './layers.ts'

/** A surface outside the page, whose canvas may be resized at will. */
type ScratchSurface = Omit<Surface, 'canvas'> & {
  readonly canvas: CanvasImageSource & { width: number; height: number }
}

/**
 * Draws the main canvas, on the page's thread or in the render worker. A frame is partial when the dirty tracker holds
 * only small rectangles, the viewport has not moved and no layer objects; it then draws every layer once for each
 * rectangle, clipped to it. Every other frame is drawn in full.
 */
export class MainCanvasPainter {
  /** The viewport's version in the picture on the canvas. It is undefined while that picture is unfinished. */
  private drawnVersion: number | undefined
  private isGroundCached = false

  constructor(
    private readonly context: FrameContext,
    private readonly layers: readonly Layer[],
    private readonly groundCache: ScratchSurface,
  ) {}

  /** Draws what the dirty tracker holds, and clears the tracker. */
  paint(): void {
    const { context } = this
    const version = context.viewport.getVersion()
    const regions = context.dirtyTracker.getDirtyRegions()
    const isPartial = version === this.drawnVersion && this.allowsPartialFrame(regions)
    context.dirtyTracker.clear()

    this.drawnVersion = undefined
    if (isPartial) for (const region of regions) this.paintRegion(region)
    else this.paintAll()
    this.drawnVersion = version
  }

  /** Whether drawing only these regions gives the picture of a full frame, given that the view has not moved. */
  private allowsPartialFrame(regions: readonly Rect[]): boolean {
    const { context } = this
    const { width, height } = context.viewport.getConfig()
    return (
      regions.length > 0 &&
      regions.every((region) => region.width < width && region.height < height) &&
      !this.layers.some(
        (layer) => layer.when?.(context) !== false && layer.needsFullRedraw?.(context.renderers, context),
      )
    )
  }

  private paintAll(): void {
    const { context } = this
    this.isGroundCached = false
    clearSurface(context.ctx, context.pixelRatio)
    drawGround(context)
    drawLayers(context, this.layers)
  }

  /**
   * Regions are painted one at a time. Under a clip of several rectangles the browser blends through a mask, which
   * rounds every translucent or smoothed pixel differently from a full frame.
   */
  private paintRegion(region: Rect): void {
    const { context } = this
    const { ctx, pixelRatio } = context
    ctx.save()
    clipTo(ctx, [region], pixelRatio)
    ctx.clearRect(0, 0, ctx.canvas.width / pixelRatio, ctx.canvas.height / pixelRatio)
    this.paintCachedGround(ctx)
    drawLayers(context, this.layers)
    ctx.restore()
  }

  /**
   * Partial frames copy background, grid and axes from a cached picture. Full frames draw them directly: during a pan
   * the cache would be stale every time, and copying it would only add to the work.
   */
  private paintCachedGround(ctx: Surface): void {
    const { context, groundCache } = this
    const { canvas } = groundCache
    if (!this.isGroundCached) {
      if (canvas.width !== ctx.canvas.width) canvas.width = ctx.canvas.width
      if (canvas.height !== ctx.canvas.height) canvas.height = ctx.canvas.height
      clearSurface(groundCache, context.pixelRatio)
      drawOn(context, groundCache, () => drawGround(context))
      this.isGroundCached = true
    }
    ctx.save()
    ctx.resetTransform()
    ctx.drawImage(canvas, 0, 0)
    ctx.restore()
  }
}

/** Draws background, grid and axes onto a cleared surface. */
function drawGround({ ctx, theme, pixelRatio, renderers }: FrameContext): void {
  ctx.save()
  ctx.fillStyle = theme.colors.background
  ctx.fillRect(0, 0, ctx.canvas.width / pixelRatio, ctx.canvas.height / pixelRatio)
  renderers.gridRenderer.render()
  ctx.restore()
}
