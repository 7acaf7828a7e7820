/*
 * Paints a box between two anchors, with its text centred inside and, while it is being drawn or
 * is selected, the price change between the anchors below it. The box is painted first so that the
 * text and the value lie on top of its fill. The text is left out during editing.
 */
import { BoxFigure } from '#chart/drawings/figure/BoxFigure.ts'
import type { Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import { boundsBetween, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import {
  drawingFont,
  formatDecimal,
  formatDrawingPrice,
  percentChange,
} from '#chart/drawings/model/labels/drawingTexts.ts'
import { wrapTextLines } from '#chart/drawings/model/labels/wrapTextLines.ts'
import { isAiDrawing } from '#packages/core/drawings/DrawingRecord.ts'

const TEXT = { insetPx: 6, minWidthPx: 20, fontSize: 12, lineHeightFactor: 1.4 }
const CHANGE_BOX_GAP_PX = 18

export class RectangleDrawing extends BoxFigure {
  override text = ''
  protected readonly handles = 'cornersAndEdges'

  constructor() {
    super('rectangle')
  }

  override serializeExtra(): Record<string, unknown> {
    return { text: this.text }
  }

  protected paint(pen: Pen, [a, b]: Anchors): void {
    const { scene } = this
    const box = boundsBetween(a, b)
    pen.fillBox(box, pen.ownFill()).useLineStyle().box(box)
    if (!this.isEditing && this.nameText()) this.paintText(pen, box)
    if (!this.isDrawing && !this.selected) return
    // Both the difference and the percentage lose their sign, so the label does not tell a rise
    // from a fall.
    const percent = formatDecimal(Math.abs(percentChange(a.price, b.price)), 2)
    const text = `${formatDrawingPrice(scene, Math.abs(b.price - a.price))} (${percent}%)`
    const at = { x: (a.x + b.x) / 2, y: box.maxY + CHANGE_BOX_GAP_PX }
    pen.valueBox(at, [{ text, color: scene.colors.text }], { size: 10.5 })
  }

  private paintText(pen: Pen, { minX, maxX, minY, maxY }: DrawingBounds): void {
    const { plot } = this.scene
    if (maxX < plot.x || minX > plot.x + plot.width || maxY <= plot.y) return
    // The label is held at the plot's top edge when the box begins above it: with `minY` -40 and
    // `plot.y` 0 it sits at 2.
    if (isAiDrawing(this)) return this.renderNameLabel(pen.ctx, minX + 4, Math.max(minY, plot.y) + 2, 'left', 'below')
    const { fontSize = TEXT.fontSize, fontColor, lineColor } = this.style
    // Must be set before wrapping, because `wrapTextLines` learns of the font only through the
    // context.
    const font = (pen.ctx.font = drawingFont(fontSize, 500))
    const color = this.resolveColor(fontColor || lineColor)
    // A box 24 px wide would leave 12 px after the insets, so 20 is used and the text may stick
    // out.
    const lines = wrapTextLines(pen.ctx, this.text, Math.max(TEXT.minWidthPx, maxX - minX - 2 * TEXT.insetPx))
    lines.forEach((line, row) => {
      // Centres the block of lines: three lines at size 12 get -16.8, 0 and 16.8.
      const offsetPx = (row - (lines.length - 1) / 2) * fontSize * TEXT.lineHeightFactor
      pen.write(line, { x: (minX + maxX) / 2, y: (minY + maxY) / 2 + offsetPx }, font, color)
    })
  }
}
