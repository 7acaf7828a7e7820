// Two tools that the bar no longer offers. Drawings that were stored with them still show.
import { t } from '#app/i18n/i18n.ts'
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { readableTextColor } from '#chart/drawings/model/drawingColors.ts'
import { boundsOfPoints, cornersOf, type DrawingBounds, type DrawingPoint } from '#chart/drawings/model/geometry.ts'
import { drawingFont, formatDrawingPrice } from '#chart/drawings/model/labels/drawingTexts.ts'
import { fillBox } from '#chart/drawings/model/labels/labelBoxes.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { TextBoxFigure, type TextLook } from './TextBoxFigure.ts'

/** Lengths are CSS px. */
const BALLOON = { padding: 10, tailHeight: 15, tailHalfWidth: 8, radius: 8, minWidth: 80, opacity: 0.9 }

/** Shows its anchor's price. Its size is not stored. */
export class PriceLabelDrawing extends TextBoxFigure {
  constructor() {
    super('priceLabel', { width: 60, height: 24, minWidth: 40, minHeight: 18 })
  }

  /**
   * Leaves out text, width and height, so a label read back from this starts at the constructor's
   * 60 by 24 px.
   */
  override serializeExtra(): Record<string, unknown> {
    return {}
  }

  /**
   * The font follows the height: 24 px gives 14.4, rounded to 14. Pulling the corner down thus
   * enlarges the price.
   */
  protected get look(): TextLook {
    return { fontSize: Math.max(10, Math.round(0.6 * this.height)), weight: 500, padding: 0, lineHeightFactor: 1 }
  }

  protected paint(ctx: Surface, { price }: DrawingPoint): void {
    const { box, look } = this
    const color = this.resolveColor(this.style.lineColor)
    fillBox(ctx, box, color)
    ctx.font = drawingFont(look.fontSize, look.weight)
    ctx.fillStyle = readableTextColor(color)
    ctx.textAlign = 'center'
    ctx.textBaseline = 'middle'
    // The last argument is the widest that the text may be. The canvas squeezes a longer price,
    // which leaves 2 px free at either side.
    ctx.fillText(formatDrawingPrice(this.scene, price), box.x + box.width / 2, box.y + box.height / 2, box.width - 4)
  }
}

/** It points at its first anchor, and its tail ends at the second. Its text was never stored. */
export class BalloonDrawing extends Figure {
  constructor() {
    super('balloon')
  }

  protected paint(pen: Pen, [spot, tip]: Anchors): void {
    const { padding, tailHalfWidth, opacity } = BALLOON
    const { minY, maxY } = this.bubbleAt(tip)
    const text = t('renderUi.drawing.defaultText.balloon')
    const font = drawingFont(this.fontSize)
    // The painted width comes from the text, while `bubbleAt` supplies only the upper and lower
    // edge.
    const width = measureTextInFont(pen.ctx, font, text) + 2 * padding
    const box = { x: tip.x - width / 2, y: minY, width, height: maxY - minY }
    fillBox(pen.ctx, box, this.hexToRgba(this.style.lineColor, opacity), BALLOON.radius)
    // The tail's base is 16 px wide and lies on the bubble's lower edge, and its point is the
    // second anchor.
    pen.fill([{ x: tip.x - tailHalfWidth, y: maxY }, tip, { x: tip.x + tailHalfWidth, y: maxY }], { opacity })
    pen.write(
      text,
      { x: tip.x, y: (minY + maxY) / 2 },
      font,
      readableTextColor(this.resolveColor(this.style.lineColor)),
    )
    pen
      .use({ dash: [2, 2] })
      .segment(tip, spot)
      .disc(spot, 3)
  }

  protected isHit(probe: Probe, [spot, tip]: Anchors): boolean {
    // Carrying the box down to the tip makes the 15 px beside and in the tail count as a hit too.
    return probe.onSegment(spot, tip) || probe.inBox({ ...this.bubbleAt(tip), maxY: tip.y })
  }

  /**
   * The tail needs no points of its own: its base reaches 8 px from the middle, and the corners
   * are 40 px away.
   */
  protected override boundsOf([spot, tip]: Anchors): DrawingBounds | null {
    return boundsOfPoints([spot, tip, ...cornersOf(this.bubbleAt(tip))])
  }

  private get fontSize(): number {
    return this.style.fontSize ?? 12
  }

  /**
   * Works upwards from the tip. With the tip at y 200 and a 12 px font, the lower edge is 200 - 15
   * = 185 and the upper one 185 - 12 - 20 = 153. The width is a fixed 80 px, which hits and bounds
   * use.
   */
  private bubbleAt({ x, y }: Point): DrawingBounds {
    const maxY = y - BALLOON.tailHeight
    const minY = maxY - this.fontSize - 2 * BALLOON.padding
    return { minX: x - BALLOON.minWidth / 2, maxX: x + BALLOON.minWidth / 2, minY, maxY }
  }
}
