import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import { cleanLayers } from '#chart/engine/context/records.ts'
import { GridCache } from './canvases/GridCache.ts'
import type { DirtyRegion } from './DirtyRegionTracker.ts'
import { allowsPartialFrame, drawGround, drawLayers } from './layers/drawFrame.ts'
import { MAIN_LAYERS, PAGE_LAYERS } from './layers/layers.ts'
import { clearSurface, clipTo } from './Surface.ts'

const LAYERS = [...MAIN_LAYERS, ...PAGE_LAYERS]

/** Draws the main canvas on the page's thread: all of it, or only what was marked. */
export class MainCanvasPainter {
  private readonly gridCache: GridCache
  /** The viewport's version in the picture on the canvas; none while that picture is unfinished. */
  private drawnVersion: number | undefined

  constructor(private readonly context: ChartContext) {
    this.gridCache = new GridCache(context.canvasManager.staticCache)
  }

  paint(): void {
    const { context } = this
    const { grid, patterns, signals, srLines } = context.dirtyLayers
    const version = context.viewport.getVersion()
    const regions = context.dirtyTracker.getDirtyRegions()
    const isPartial =
      version === this.drawnVersion && !(grid || patterns || signals || srLines) && allowsPartialFrame(context, regions)
    context.dirtyTracker.clear()
    context.dirtyLayers = cleanLayers()

    this.drawnVersion = undefined
    if (isPartial) for (const region of regions) this.paintRegion(region)
    else this.paintAll()
    this.drawnVersion = version
  }

  private paintAll(): void {
    const { context } = this
    this.gridCache.invalidate()
    clearSurface(context.ctx, context.pixelRatio)
    drawGround(context)
    drawLayers(context, LAYERS)
  }

  /**
   * One at a time: under a clip of several rectangles the browser blends through a mask, which rounds every
   * translucent or smoothed pixel another way than a full frame does.
   */
  private paintRegion(region: DirtyRegion): void {
    const { context } = this
    const { ctx, pixelRatio } = context
    ctx.save()
    clipTo(ctx, [region], pixelRatio)
    ctx.clearRect(0, 0, ctx.canvas.width / pixelRatio, ctx.canvas.height / pixelRatio)
    this.gridCache.paint(context)
    drawLayers(context, LAYERS)
    ctx.restore()
  }
}
