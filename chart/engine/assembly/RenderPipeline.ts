import { markLiveBarDirty } from '#chart/engine/bars/live/tickRegions.ts'
import { FrameScheduler, type RenderLayer } from '#chart/engine/frames/FrameScheduler.ts'
import { layoutSubPanels } from '#chart/engine/frames/layout/layoutSubPanels.ts'
import { clearSurface, drawOn, type Surface } from '#chart/engine/frames/Surface.ts'
import { pixelRatioOf } from '#chart/engine/frames/watchContainer.ts'
import { rereadCrosshair } from '#chart/engine/input/pointer/crosshair.ts'
import { prepareDerivedDisplay } from '#chart/engine/series/derived/derivedAxis.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { ChartContext } from './ChartContext.ts'
import { drawLayers, MAIN_LAYERS, OVERLAY_LAYERS, PAGE_LAYERS, type Layer } from './layers.ts'
import { MainCanvasPainter } from './MainCanvasPainter.ts'
import { WorkerStandIn } from './WorkerStandIn.ts'

/**
 * Turns changes of the context into pixels. It sizes the canvases, lays the panels out, and has a `FrameScheduler`
 * fold all requests into one animation frame. That frame draws the main canvas, or posts it to the render worker, and
 * then the drawings and the overlay.
 */
export class RenderPipeline extends Owner {
  /** Emitted in each frame that draws the bars, so that page elements over them move in the same frame. */
  readonly framePainted = new Listeners<[]>('frame', createLogger('RenderPipeline'))
  private readonly scheduler: FrameScheduler
  private readonly mainPainter: MainCanvasPainter
  readonly workerStandIn: WorkerStandIn
  private hasSize = false
  private hasPresentedFrame = false
  private reportedLayoutKey = ''
  private reportedComparisonRows = 0
  /** The pending frame is only there for the live bar's glide. */
  private isGlideFrame = false

  constructor(private readonly context: ChartContext) {
    super()
    this.mainPainter = new MainCanvasPainter(
      context,
      [...MAIN_LAYERS, ...PAGE_LAYERS],
      context.canvasManager.staticCache.ctx,
      context.canvasManager.glideCache.ctx,
    )
    this.workerStandIn = this.own(new WorkerStandIn(context, this.mainPainter))
    this.scheduler = this.own(
      new FrameScheduler(context.clock, {
        prepare: () => this.hasSize && !this.syncDevicePixelRatio() && !this.putOffGlide(),
        drawMain: () => this.drawMain(),
        drawOverlay: () => {
          context.drawingLayer.paintIfDirty()
          this.redrawCanvas(context.canvasManager.overlay.ctx, OVERLAY_LAYERS)
          this.emitComparisonRowsIfChanged()
        },
      }),
    )
  }

  /** Asks for a frame. It is a full one, unless the caller has just marked a rectangle. */
  render(layer: RenderLayer = 'all'): void {
    this.takeRequest(layer)
    this.scheduler.request(layer)
  }

  /** Draws a frame now. It is meant for callers that already run inside an animation frame. */
  renderSync(layer: RenderLayer = 'all'): void {
    this.takeRequest(layer)
    this.scheduler.drawNow(layer)
  }

  /**
   * Draws the pending frame, if there is one. Otherwise input handled inside an animation frame would show a frame
   * late.
   */
  drawDueFrame(): void {
    if (this.scheduler.isFrameDue) this.scheduler.drawNow('overlay')
  }

  /** A chart that nobody sees takes in its bars and draws no frame, except for a picture of it. */
  setPaused(isPaused: boolean): void {
    this.scheduler.setPaused(isPaused)
  }

  /** Follows the container's size and the pixel ratio, and returns whether either was new. */
  resize(): boolean {
    const { context } = this
    const { viewport, container } = context
    const { clientWidth: width, clientHeight: height } = container
    const pixelRatio = pixelRatioOf(context.display, container)
    const config = viewport.getConfig()
    if (this.isDisposed || width <= 0 || height <= 0) return false
    if (this.hasSize && width === config.width && height === config.height && pixelRatio === context.pixelRatio)
      return false

    this.hasSize = true
    context.pixelRatio = pixelRatio
    context.canvasManager.resizeCanvases(width, height, pixelRatio)
    context.dirtyTracker.setCanvasSize(width, height)
    context.dirtyTracker.markFullDirty()
    context.drawingLayer.invalidate()
    viewport.setSize(width, height)
    this.updateLayout()
    context.dataManager.applyPendingCandles()
    // Resizing has emptied the canvases; waiting for the next frame would show that as a flicker.
    if (this.hasPresentedFrame) this.renderSync()
    else this.render()
    return true
  }

  /** Call after a change of the panels, their order or their heights; then ask for a frame. */
  updateLayout(): void {
    const { context } = this
    if (!this.hasSize) return
    const config = context.viewport.getConfig()
    const { subPanels, subPanelDividers, bottomPadding } = layoutSubPanels(context, config)
    context.subPanels = subPanels
    context.subPanelDividers = subPanelDividers
    context.dirtyTracker.markFullDirty()
    if (config.padding.bottom !== bottomPadding) {
      config.padding.bottom = bottomPadding
      context.viewport.recalculate()
    }
    this.emitSubPanelLayoutIfChanged()
  }

  togglePanelCollapse(type: string): void {
    const { collapsedPanels } = this.context
    if (!collapsedPanels.delete(type)) collapsedPanels.add(type)
    this.updateLayout()
    this.render()
  }

  private takeRequest(layer: RenderLayer): void {
    const { context } = this
    const hasMarked = context.dirtyTracker.takeFreshMark()
    this.isGlideFrame = false
    if (layer === 'overlay' || this.isDisposed) return
    // A caller that has marked no rectangle may have changed anything, whatever earlier callers have marked.
    if (!hasMarked) context.dirtyTracker.markFullDirty()
  }

  /**
   * Resizes for a new pixel ratio, and returns whether it did. The media query can report it a frame late, and that
   * frame would be blurred.
   */
  private syncDevicePixelRatio(): boolean {
    const { context } = this
    const pixelRatio = pixelRatioOf(context.display, context.container)
    if (pixelRatio === context.pixelRatio) return false
    context.resize()
    return pixelRatio === context.pixelRatio
  }

  private drawMain(): void {
    const { context } = this
    prepareDerivedDisplay(context)
    if (context.workerBridge) this.workerStandIn.draw(context.workerBridge)
    else this.mainPainter.paint()
    context.drawingLayer.syncDrawingLayer()
    this.hasPresentedFrame = true
    this.continueMotion()
    rereadCrosshair(context)
    this.framePainted.emit()
  }

  /** Requests another frame for as long as the live bar is moving. */
  private continueMotion(): void {
    const { context } = this
    if (!context.renderers.candlestickRenderer.hasActiveRealtimeMotion()) return
    markLiveBarDirty(context)
    this.render()
    this.isGlideFrame = true
  }

  /** Waits with a frame of the glide until the live bar reaches other pixels, and returns whether it does. */
  private putOffGlide(): boolean {
    const { renderers, pixelRatio } = this.context
    if (!this.isGlideFrame || !renderers.candlestickRenderer.isTailStill(pixelRatio)) return false
    this.scheduler.request('all')
    return true
  }

  redrawCanvas(surface: Surface, layers: readonly Layer[]): void {
    const { context } = this
    clearSurface(surface, context.pixelRatio)
    drawOn(context, surface, () => drawLayers(context, layers))
  }

  private emitComparisonRowsIfChanged(): void {
    const { renderers, host } = this.context
    const { comparisonRowCount } = renderers.legendPass
    if (comparisonRowCount === this.reportedComparisonRows) return
    this.reportedComparisonRows = comparisonRowCount
    host.onComparisonRowsChange?.(comparisonRowCount)
  }

  private emitSubPanelLayoutIfChanged(): void {
    const { subPanels, viewport, host } = this.context
    const { left } = viewport.getConfig().padding
    const entries = subPanels.map(({ type, title, top, height, collapsed }) => ({
      type,
      title,
      top,
      height,
      collapsed,
      left,
    }))
    const key = entries.map((entry) => Object.values(entry).join('|')).join(';')
    if (key === this.reportedLayoutKey) return
    this.reportedLayoutKey = key
    host.onSubPanelLayoutChange?.(entries)
  }
}
