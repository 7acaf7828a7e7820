import {
  clearSurface,
  clipTo,
  drawOn,
  type Rect,
  type ScratchSurface,
  type Surface,
} from '#chart/engine/frames/Surface.ts'
import { tickChangesWholeSeries } from '#chart/engine/series/rules/drawRules.ts'
import type { FrameContext } from './createChartRenderers.ts'
import { GlideStrip } from './GlideStrip.ts'
import { drawGround, drawLayers, type Layer } from './layers.ts'

/**
 * Draws the main canvas, on the page's thread or in the render worker. A frame is partial when the dirty tracker holds
 * only small rectangles, the viewport has not moved and no layer objects; it then draws every layer once for each
 * rectangle, clipped to it. Every other frame is drawn in full, except that the frames in which only the live bar
 * glides on come from the `GlideStrip`.
 */
export class MainCanvasPainter {
  /** The viewport's version in the picture on the canvas. It is undefined while that picture is unfinished. */
  private drawnVersion: number | undefined
  private isGroundCached = false
  private readonly glideStrip: GlideStrip

  constructor(
    private readonly context: FrameContext,
    private readonly layers: readonly Layer[],
    private readonly groundCache: ScratchSurface,
    glideCache: ScratchSurface,
  ) {
    this.glideStrip = new GlideStrip(context, layers, glideCache)
  }

  /** Draws what the dirty tracker holds, and clears the tracker. */
  paint(): void {
    const { context } = this
    const version = context.viewport.getVersion()
    const regions = context.dirtyTracker.getDirtyRegions()
    const isViewUnchanged = version === this.drawnVersion
    context.dirtyTracker.clear()

    this.drawnVersion = undefined
    if (isViewUnchanged && this.glideStrip.covers(regions)) this.paintGlide()
    else if (isViewUnchanged && this.allowsPartialFrame(regions)) for (const region of regions) this.paintRegion(region)
    else this.paintAll()
    this.drawnVersion = version
  }

  private get isGliding(): boolean {
    return this.context.renderers.candlestickRenderer.hasActiveRealtimeMotion()
  }

  /** The images' lines are smoothed a little differently from a full frame's, so a glide ends with a full frame. */
  private paintGlide(): void {
    this.glideStrip.paint()
    if (!this.isGliding) this.paintAll()
  }

  /** Whether drawing only these regions gives the picture of a full frame, given that the view has not moved. */
  private allowsPartialFrame(regions: readonly Rect[]): boolean {
    const { context } = this
    const { width, height } = context.viewport.getConfig()
    return (
      regions.length > 0 &&
      regions.every((region) => region.width < width && region.height < height) &&
      !this.hasObjectingLayer()
    )
  }

  private hasObjectingLayer(): boolean {
    const { context } = this
    return this.layers.some(
      (layer) =>
        layer.when?.(context, context.renderers) !== false && layer.needsFullRedraw?.(context.renderers, context),
    )
  }

  private paintAll(): void {
    const { context } = this
    this.isGroundCached = false
    clearSurface(context.ctx, context.pixelRatio)
    drawGround(context)
    drawLayers(context, this.layers)
    this.glideStrip.forget()
    if (!this.isGliding || tickChangesWholeSeries(context.chartType) || !this.hasObjectingLayer()) return
    // The strip is painted in this frame too, so that a moment of the glide looks the same however it was reached.
    this.glideStrip.capture()
    this.paintGlide()
  }

  /**
   * Regions are painted one at a time. Under a clip of several rectangles the browser blends through a mask, which
   * rounds every translucent or smoothed pixel differently from a full frame.
   */
  private paintRegion(region: Rect): void {
    const { context } = this
    const { ctx, pixelRatio } = context
    this.glideStrip.forget()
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
