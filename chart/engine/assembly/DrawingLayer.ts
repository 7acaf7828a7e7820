import { getLocale } from '#app/i18n/i18n.ts'
import type { AxisLabel } from '#chart/engine/axes/AxisLabel.ts'
import { isDerivedChartType } from '#chart/engine/context/ChartState.ts'
import { getPlotClipRect, mainPaneBottom, figuresAmong } from '#chart/engine/frames/getPlotClipRect.ts'
import { clearSurface } from '#chart/engine/frames/Surface.ts'
import type { DrawingsPart, VerticalSpan } from '#chart/engine/parts.ts'
import type { ChartContext } from './ChartContext.ts'

/** CSS px. A value tag drifts with the ticks, and the drawings' labels follow it in steps of this size. */
const TAG_STEP_PX = 8

/** Keeps the canvas of the user's drawings in step with the view, and leaves it alone when nothing has changed. */
export class DrawingLayer {
  private isDirty = true
  private isBlank = true
  private viewportVersion = -1
  private dataVersion = -1
  /** The other inputs of the last paint, besides the view and the drawings. A change in them forces a repaint. */
  private paintedWith: unknown[] = []
  /** Heavy drawings stay where they are during a gesture, and catch up after it. */
  private heavyPending = false

  constructor(private readonly context: ChartContext) {}

  invalidate(): void {
    this.isDirty = true
  }

  /** Call this when the drawings have changed. The next frame repaints this layer only, not the bars. */
  requestPaint(): void {
    this.invalidate()
    this.context.render('overlay')
  }

  /** For a change by which the drawings may find something else in the same bars. */
  recompute(): void {
    this.dataVersion = -1
    this.requestPaint()
  }

  /** Repaints the layer if needed, in a frame that does not draw the main canvas. */
  paintIfDirty(): void {
    if (this.isDirty) this.syncDrawingLayer()
  }

  /** Returns where drawings may put their labels on the price axis. */
  getDrawingAxisLabelLayout(): VerticalSpan & { obstacles: VerticalSpan[] } {
    const { viewport, renderers } = this.context
    const config = viewport.getConfig()
    const obstacles = renderers.priceLinePass.getAxisLabelObstacles()
    return { top: config.padding.top, bottom: mainPaneBottom(config), obstacles }
  }

  /** Returns the labels shown on the two axes, so that a drawing's tag can paint over those that it touches. */
  getShownAxisLabels(): AxisLabel[] {
    const { gridRenderer, priceLinePass } = this.context.renderers
    const prices = gridRenderer.getPriceAxisLabels().filter((label) => !priceLinePass.hides(label))
    return [...prices, ...gridRenderer.getTimeAxisLabels()]
  }

  getDrawingAxisLabelLayoutKey(): string {
    const { top, bottom, obstacles } = this.getDrawingAxisLabelLayout()
    const spans = obstacles.map((span) => `${Math.round(span.top)}-${Math.round(span.bottom)}`)
    const labels = this.getShownAxisLabels().map(({ x, y }) => `${Math.round(x)}:${y}`)
    return `${top}|${bottom}|${spans.join()}|${labels.join()}`
  }

  /** A render worker reports its axis labels after this layer was painted. In a gesture the next frame comes soon enough. */
  followWorkerLayout(): void {
    if (!this.isInGesture()) this.syncDrawingLayer()
  }

  /** Brings the layer up to date. Returns false when the chart has no drawings part or has been destroyed. */
  syncDrawingLayer(force = false): boolean {
    const { drawingManager: drawings, chartType, _destroyed } = this.context
    if (!drawings || _destroyed) return false

    const { theme, currentTimeframe, priceDecimals, viewport, labelBoxes } = this.context
    const figures = figuresAmong(labelBoxes, getPlotClipRect(viewport.getConfig()))
    const figuresKey = figures.map(({ x, y }) => `${Math.round(x)}:${Math.round(y / TAG_STEP_PX)}`).join()
    const axisLayoutKey = drawings.hasAxisPriceLabels() ? this.getDrawingAxisLabelLayoutKey() : ''
    const look = [
      axisLayoutKey,
      theme,
      getLocale(),
      currentTimeframe,
      priceDecimals,
      viewport.getClipIndex(),
      figuresKey,
    ]
    const hasNewLook = look.some((value, i) => value !== this.paintedWith[i])
    if (drawings.setDerivedAxisHidden(isDerivedChartType(chartType)) || hasNewLook) this.invalidate()
    this.paintedWith = look
    if (!this.project(drawings) && !this.isDirty && !force) return true

    this.paint(drawings)
    this.isDirty = false
    return true
  }

  /** A chart that never had a drawing gets no canvas for them, and a blank one is left alone during a pan. */
  private paint(drawings: DrawingsPart): void {
    const wasBlank = this.isBlank
    this.isBlank = !drawings.hasAnythingToPaint()
    if (wasBlank && this.isBlank) return
    const { ctx } = this.context.canvasManager.ensureLayer('drawing')
    clearSurface(ctx, this.context.pixelRatio)
    if (!this.isBlank) drawings.render(ctx)
  }

  private isInGesture(): boolean {
    const { viewport, isDragging, isPriceAxisDragging, isTimeAxisDragging } = this.context
    return isDragging || isPriceAxisDragging || isTimeAxisDragging || viewport.isZoomGesture()
  }

  /** Returns whether the drawings' screen positions had to be recomputed. */
  private project(drawings: DrawingsPart): boolean {
    const { viewport } = this.context
    const isEditing = drawings.isEditing()
    const inGesture = this.isInGesture()
    const hasMoved =
      viewport.getVersion() !== this.viewportVersion ||
      (viewport.getDataVersion() !== this.dataVersion && drawings.hasCandleDependentDrawings())
    if (!hasMoved && !(this.heavyPending && !inGesture)) return false

    this.heavyPending = inGesture && !isEditing
    drawings.syncPixelCoordinates(viewport, { skipHeavy: this.heavyPending })
    this.viewportVersion = viewport.getVersion()
    this.dataVersion = viewport.getDataVersion()
    return true
  }
}
