import type { RenderWorkerPart } from '#chart/engine/parts.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import type { ChartContext } from './ChartContext.ts'
import { PAGE_LAYERS } from './layers.ts'
import type { MainCanvasPainter } from './MainCanvasPainter.ts'

/**
 * The view counts as resting when it has not moved for this long. It is also longer than the live bar's glide, which
 * both threads have finished when the worker's canvas shows again.
 */
const REST_MS = 250

/**
 * Draws the frames of a chart that has a render worker. The worker draws the main canvas, and the page draws the marks
 * on the annotation canvas above it.
 *
 * The browser shows a worker's canvas a frame or two earlier or later than the page's own. In a pan, drawings and marks
 * would therefore slide to and fro over their bars. While the view of a chart that has any is moving, the page draws
 * the whole chart instead, on the annotation canvas, which then hides the worker's. Both threads draw the same pixels,
 * so neither change can be seen.
 */
export class WorkerStandIn extends Owner {
  /** While "both" draw, the worker catches up beneath the page's picture. */
  private drawer: 'worker' | 'page' | 'both' = 'worker'
  private readonly handover = this.own(new Slot())
  private drawnVersion = -1
  private showsMarks = false

  constructor(
    private readonly context: ChartContext,
    private readonly painter: MainCanvasPainter,
  ) {
    super()
  }

  /** Whether the page's own picture of the chart is showing. */
  get isShowing(): boolean {
    return this.drawer !== 'worker'
  }

  draw(worker: RenderWorkerPart): void {
    const { viewport, dirtyTracker } = this.context
    const version = viewport.getVersion()
    if (version !== this.drawnVersion && this.hasCompanions() && this.hasPainters()) this.takeOver(worker)
    this.drawnVersion = version

    if (this.drawer === 'worker') {
      worker.render()
      return this.drawMarks()
    }
    this.painter.paint()
    // The painter has cleared the tracker, but the worker has yet to draw all this.
    dirtyTracker.markFullDirty()
    if (this.drawer === 'both') worker.render()
  }

  /** A chart that never had marks gets no canvas for them. */
  drawMarks(): void {
    const { renderers, renderPipeline, canvasManager, showDowTheory } = this.context
    const hasMarks = renderers.marksRenderer?.isIdle() === false || showDowTheory
    if (hasMarks || this.showsMarks)
      renderPipeline.redrawCanvas(canvasManager.ensureLayer('annotation').ctx, PAGE_LAYERS)
    this.showsMarks = hasMarks
  }

  /** Whether the page shows anything that must stay on its bars. */
  private hasCompanions(): boolean {
    const { drawingManager, renderers, renderPipeline } = this.context
    if (!renderPipeline.framePainted.isEmpty) return true
    return !!drawingManager?.hasAnythingToPaint() || !!renderers.marksRenderer?.needsFullRedraw()
  }

  /** The painters of indicators may still be loading on this thread. */
  private hasPainters(): boolean {
    const { overlayIndicators, subIndicators, renderers } = this.context
    return overlayIndicators.length + subIndicators.length === 0 || !!renderers.indicatorRenderer
  }

  private takeOver(worker: RenderWorkerPart): void {
    const { canvasManager, renderers } = this.context
    if (this.drawer === 'worker') {
      canvasManager.ensureLayer('annotation')
      // This thread has not drawn the live bar for a while, and would let it glide here from an old price.
      renderers.candlestickRenderer.resetTailMotion()
    }
    this.drawer = 'page'
    this.handBackAtRest(worker)
  }

  private handBackAtRest(worker: RenderWorkerPart): void {
    const { clock } = this.context
    // A hidden tab gets no frames, so the worker could not show the new view there.
    const atRest = () => this.handover.set(clock.requestFrame(() => void this.bringWorkerUpToDate(worker)))
    this.handover.set(clock.setTimer(atRest, REST_MS))
  }

  private async bringWorkerUpToDate(worker: RenderWorkerPart): Promise<void> {
    let isResting = true
    this.handover.set(() => (isResting = false))
    this.drawer = 'both'
    const isUpToDate = await worker.capture().then(
      (picture) => {
        picture.close()
        return true
      },
      // A message to the worker has failed. The next one makes up for it, unless the host builds the chart anew.
      () => false,
    )
    if (!isResting) return
    if (isUpToDate) this.handover.set(this.context.clock.setTimer(() => this.stepAside(), REST_MS))
    else this.handBackAtRest(worker)
  }

  private stepAside(): void {
    this.drawer = 'worker'
    this.context.renderers.candlestickRenderer.resetTailMotion()
    this.showsMarks = true
    this.drawMarks()
  }
}
