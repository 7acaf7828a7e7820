import { liveBarLeftEdge } from '#chart/engine/bars/live/tickRegions.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { clipTo, drawOn, type Rect, type ScratchSurface } from '#chart/engine/frames/Surface.ts'
import type { FrameContext } from './createChartRenderers.ts'
import { drawGround, drawLayers, PRICE_SERIES_LAYER, type Layer } from './layers.ts'

/**
 * Speeds up the animation in which the live bar glides to a new price. It caches two narrow images of the bar's
 * surroundings: everything drawn below the price series, and everything drawn above it. A frame of the glide is then
 * those two images with a few bars between them, however many indicators the chart has.
 */
export class GlideStrip {
  /** Where the images belong on the main canvas, in device pixels. Undefined while none are kept. */
  private area: Rect | undefined
  private dataVersion = NaN

  constructor(
    private readonly context: FrameContext,
    private readonly layers: readonly Layer[],
    /** `images` is a scratch canvas that holds the two images side by side. */
    private readonly images: ScratchSurface,
  ) {}

  /**
   * Whether the cached images can draw a frame with these dirty regions, which is so when only the glide marked any.
   */
  covers(regions: readonly Rect[]): boolean {
    const { viewport } = this.context
    const [region, another] = regions
    const isLiveBar = region?.y === 0 && region.x >= Math.floor(liveBarLeftEdge(viewport)) && region.x > 0
    return this.area !== undefined && this.dataVersion === viewport.getDataVersion() && isLiveBar && !another
  }

  forget(): void {
    this.area = undefined
  }

  capture(): void {
    const { context, layers, images } = this
    const { viewport, pixelRatio } = context
    const plot = getPlotClipRect(viewport.getConfig())
    const left = liveBarLeftEdge(viewport)
    const barX = viewport.indexToX(viewport.getAllCandles().length - 1)
    const x = Math.floor(Math.max(plot.x, left) * pixelRatio)
    const width = Math.ceil(Math.min(plot.x + plot.width, 2 * barX - left) * pixelRatio) - x
    const height = Math.ceil((plot.y + plot.height) * pixelRatio)
    if (!(width > 0 && height > 0)) return this.forget()

    const { canvas } = images
    if (canvas.width < 2 * width) canvas.width = 2 * width
    if (canvas.height !== context.ctx.canvas.height) canvas.height = context.ctx.canvas.height
    images.reset()
    const drawImage = (atX: number, draw: () => void) => {
      images.save()
      clipTo(images, [{ x: atX, y: 0, width, height }], 1)
      images.setTransform(pixelRatio, 0, 0, pixelRatio, atX - x, 0)
      drawOn(context, images, draw)
      images.restore()
    }
    const seriesAt = layers.indexOf(PRICE_SERIES_LAYER)
    drawImage(0, () => {
      drawGround(context)
      drawLayers(context, layers.slice(0, seriesAt))
    })
    drawImage(width, () => drawLayers(context, layers.slice(seriesAt + 1)))
    this.area = { x, y: 0, width, height }
    this.dataVersion = viewport.getDataVersion()
  }

  paint(): void {
    if (!this.area) return
    const { ctx, viewport, pixelRatio, chartType, renderers } = this.context
    const { x, width, height } = this.area
    const paintImage = (fromX: number) => {
      ctx.save()
      ctx.resetTransform()
      ctx.drawImage(this.images.canvas, fromX, 0, width, height, x, 0, width, height)
      ctx.restore()
    }
    ctx.save()
    ctx.resetTransform()
    clipTo(ctx, [this.area], 1)
    ctx.clearRect(x, 0, width, height)
    paintImage(0)
    ctx.scale(pixelRatio, pixelRatio)
    ctx.save()
    clipTo(ctx, [getPlotClipRect(viewport.getConfig())], pixelRatio)
    renderers.candlestickRenderer.render(chartType, x / pixelRatio)
    ctx.restore()
    paintImage(width)
    ctx.restore()
  }
}
