import { blankLabels, crowds } from '#chart/engine/axes/AxisLabel.ts'
import { scaleBadgeUnder } from '#chart/engine/axes/price/scaleBadge.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { KeptImage } from '#chart/engine/frames/KeptImage.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import type { Rect, ScratchSurface } from '#chart/engine/frames/Surface.ts'
import type { VerticalSpan } from '#chart/engine/parts.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { crispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import { drawBarCountdownPill, layoutCountdownPill } from './countdown/countdownPill.ts'
import { currentPrice, drawPriceBadge, layoutPriceBadge } from './currentPrice.ts'
import { drawSupportResistanceLines } from './levels/drawSupportResistanceLines.ts'

const LINE = { alpha: 0.55, dashPx: 6, gapPx: 4 }

/**
 * Draws the current price as a line, a badge on the axis and the bar's countdown. It also draws the support and
 * resistance levels.
 */
export class PriceLinePass extends RenderPass {
  /** The boxes of the price badge and the countdown pill, as last drawn. */
  private boxes: readonly Rect[] = []
  private drawnPrice: number | undefined
  private readonly line = new KeptImage()

  drawCurrentPriceLine(): void {
    const { context } = this
    const { ctx, theme, viewport } = context
    const current = currentPrice(context)
    this.boxes = []
    this.drawnPrice = current?.price
    if (!current) return

    const plot = getPlotClipRect(viewport.getConfig())
    const bounds = { top: plot.y, bottom: plot.y + plot.height }
    const badge = layoutPriceBadge(context, current.price, bounds)
    const pill = layoutCountdownPill(context, badge, bounds)
    const color = current.isUp ? theme.colors.bullish : theme.colors.bearish
    this.boxes = pill ? [badge, pill] : [badge]
    const labels = context.renderers.gridRenderer.getPriceAxisLabels().filter((label) => this.hides(label))
    blankLabels(context, [...labels, ...this.coveredScaleBadge()])
    this.drawLine(viewport.priceToY(current.price), plot, color)
    if (pill) drawBarCountdownPill(ctx, pill)
    drawPriceBadge(ctx, badge, color)
  }

  drawSupportResistanceLines(): void {
    drawSupportResistanceLines(this.context)
  }

  /** Returns what the badge and the pill take of the price axis. */
  getAxisLabelObstacles(): VerticalSpan[] {
    return this.shownBoxes().map(({ y, height }) => ({ top: y, bottom: y + height }))
  }

  /** Returns where the badge and the countdown reach into the plot, so that labels at its right edge can avoid them. */
  getPlotIntrusion(): VerticalSpan | null {
    const { width, padding } = this.context.viewport.getConfig()
    const intruders = this.shownBoxes().filter(({ x }) => x < width - padding.right)
    if (intruders.length === 0) return null
    return {
      top: Math.min(...intruders.map(({ y }) => y)),
      bottom: Math.max(...intruders.map(({ y, height }) => y + height)),
    }
  }

  /** Returns the boxes of the badge and the pill, or none while the price line is off. */
  shownBoxes(): readonly Rect[] {
    return this.context.showCurrentPriceLine ? this.boxes : []
  }

  /** Stores the boxes that a render worker has drawn on this pass's behalf. */
  adoptBoxes(boxes: readonly Rect[]): void {
    this.boxes = boxes
  }

  /** Whether this label of the price axis has been painted over. */
  hides(label: Rect): boolean {
    return [...this.shownBoxes(), ...this.coveredScaleBadge()].some((box) => crowds(label, box))
  }

  /**
   * A tick marks only the band around the quote. A line that follows the view stands elsewhere, so its move needs a
   * full frame.
   */
  needsFullRedraw(): boolean {
    return this.context.priceLineFollowsView && currentPrice(this.context)?.price !== this.drawnPrice
  }

  /** The price badge stays on its line, so where the two meet the scale badge gives way. */
  private coveredScaleBadge(): Rect[] {
    return scaleBadgeUnder(this.context, this.shownBoxes())
  }

  private drawLine(y: number, plot: Rect, color: string): void {
    if (!(y >= plot.y && y <= plot.y + plot.height)) return
    const { ctx, pixelRatio } = this.context
    const right = plot.x + plot.width
    const image = this.line.get([plot.x, right, color, pixelRatio].join(), (surface) => {
      surface.canvas.width = Math.ceil(right * pixelRatio)
      surface.canvas.height = Math.max(1, Math.ceil(pixelRatio))
      surface.scale(pixelRatio, pixelRatio)
      strokeDashes(surface, plot.x, right, color)
    })
    const pixels = crispLineMetrics(ctx)
    const { cssWidth, deviceWidth } = pixels.lineWidth(1)
    const top = (pixels.lineY(y, deviceWidth) - cssWidth / 2) * pixels.scaleY + pixels.originY
    ctx.save()
    ctx.setTransform(1, 0, 0, 1, pixels.originX, 0)
    ctx.drawImage(image, 0, Math.round(top))
    ctx.restore()
  }
}

/** Draws each dash on whole pixels, because the browser's own dashes are smoothed at their ends. */
function strokeDashes(surface: ScratchSurface, left: number, right: number, color: string): void {
  const line = beginHairline(surface, { alpha: LINE.alpha })
  const { cssWidth } = crispLineMetrics(surface).lineWidth(1)
  for (let x = left; x < right; x += LINE.dashPx + LINE.gapPx)
    line.horizontal(cssWidth / 2, x, Math.min(x + LINE.dashPx, right))
  surface.strokeStyle = color
  surface.stroke()
}
