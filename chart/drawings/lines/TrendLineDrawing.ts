/*
 * Paints and hit-tests a line through two anchors, with a text beside its middle and, while it is
 * placed or selected, a box with its slope and price move. Painting and hit-testing pass the same
 * anchors and style through `extendToEdges`, so the line that is seen is the one that can be hit.
 * Both do nothing until two points exist. Text and box share the middle of the line, so the box
 * gives way when there is a text or an open editor.
 */
import { DrawingObject, HIT_TOLERANCE_PX } from '#chart/drawings/model/DrawingObject.ts'
import type { Shift } from '#chart/drawings/model/DrawingScene.ts'
import {
  boundsOfPoints,
  centreClearOfLine,
  extendToEdges,
  midpointOf,
  pointToLineDistance,
  slopeDegrees,
  strokeSegment,
  UNBOUNDED_DRAWING_BOUNDS,
  type DrawingBounds,
  type DrawingPoint,
} from '#chart/drawings/model/geometry.ts'
import { drawingFont, formatAngle, formatPriceMove, priceMoveColor } from '#chart/drawings/model/labels/drawingTexts.ts'
import { fillBox, keepInside } from '#chart/drawings/model/labels/labelBoxes.ts'
import { wrapTextLines } from '#chart/drawings/model/labels/wrapTextLines.ts'
import { asZeros, measureTextCached } from '#chart/engine/frames/measureTextCached.ts'
import { contains, type Surface } from '#chart/engine/frames/Surface.ts'
import { isAiDrawing } from '#packages/core/drawings/DrawingRecord.ts'
import type { Point } from '#packages/core/math/Point.ts'

const TEXT = { gapPx: 6, fontSize: 12, lineHeightFactor: 1.4 }
const MEASUREMENT = { fontSize: 10.5, heightPx: 20, insetPx: 6, gapPx: 8 }

/** A segment between two anchors, which may run on to the plot's edges. A third handle at its middle moves it whole. */
export class TrendLineDrawing extends DrawingObject {
  override text = ''

  constructor() {
    super('trendLine', 2)
  }

  render(ctx: Surface): void {
    const [first, second] = this.points
    if (!first || !second) return
    this.applyLineStyle(ctx)
    const [from, to] = extendToEdges(first, second, this.style, this.scene.plot)
    strokeSegment(ctx, from, to, this.scene.plot)
    if (this.isDrawing || this.selected) this.renderMeasurement(ctx, first, second)
    // Blank text must not get through: `renderText` takes the widest of its lines, and the maximum
    // of no lines would be minus infinity.
    if (!this.isEditing && this.text.trim()) this.renderText(ctx, first, second)
    // The handles come last, so that neither the text nor the box covers them.
    this.renderControlPoints(ctx)
  }

  hitTest(x: number, y: number, tolerance = HIT_TOLERANCE_PX): boolean {
    const [first, second] = this.points
    if (!first || !second) return false
    const [from, to] = extendToEdges(first, second, this.style, this.scene.plot)
    return pointToLineDistance(x, y, from.x, from.y, to.x, to.y) <= tolerance
  }

  override isPlainStroke(): boolean {
    return !this.isDrawing && !this.text
  }

  override getControlPoints(): DrawingPoint[] {
    const [a, b] = this.points
    if (!a || !b) return this.points
    // The middle handle is third, at index 2. Its time and price are means of the anchors' own:
    // prices of 100 and 110 give 105.
    return [a, b, { ...midpointOf(a, b), time: (a.time + b.time) / 2, price: (a.price + b.price) / 2 }]
  }

  override moveControlPoint(
    _index: number,
    dx: number,
    dy: number,
    _at: DrawingPoint,
    mapTime: Shift,
    mapPrice: Shift,
  ) {
    // The index and the target place go unused. A call for any handle shifts the whole line by the
    // given distance and does not reshape it.
    this.moveBy(dx, dy, mapTime, mapPrice)
  }

  override getSpatialBounds(): DrawingBounds | null {
    // An extended line passes through places far from its anchors, where a box round the two
    // points would miss it. One extension is enough for that.
    return this.style.extendLeft || this.style.extendRight ? UNBOUNDED_DRAWING_BOUNDS : boundsOfPoints(this.points)
  }

  override serializeExtra(): Record<string, unknown> {
    return { text: this.text }
  }

  private renderText(ctx: Surface, first: Point, second: Point): void {
    const middle = midpointOf(first, second)
    const bottom = middle.y - TEXT.gapPx
    if (isAiDrawing(this)) return this.renderNameLabel(ctx, middle.x, bottom, 'center', 'above')
    const { fontSize = TEXT.fontSize, fontColor, lineColor } = this.style
    // The font is set before the text is wrapped and measured, since a canvas measures with its
    // current font.
    ctx.font = drawingFont(fontSize, 500)
    ctx.fillStyle = this.resolveColor(fontColor || lineColor)
    ctx.textAlign = 'center'
    ctx.textBaseline = 'bottom'
    // Reversed, so that row 0 is the last line and the others stack upwards from it. At size 12
    // the rows stand 0, 16.8 and 33.6 px above `bottom`.
    const lines = wrapTextLines(ctx, this.text, this.scene.plot.width).reverse()
    const width = Math.max(...lines.map((line) => measureTextCached(ctx, line)))
    const x = centreClearOfLine(first, second, width, TEXT.gapPx)
    lines.forEach((line, row) => ctx.fillText(line, x, bottom - row * fontSize * TEXT.lineHeightFactor))
  }

  /** The box stands above the middle, and below it when a text or its editor is there. */
  private renderMeasurement(ctx: Surface, first: DrawingPoint, second: DrawingPoint): void {
    const { scene } = this
    const middle = midpointOf(first, second)
    // Without this, `keepInside` would hold the box of a middle that is out of sight at the plot's
    // edge.
    if (!contains(scene.plot, middle)) return
    const text = `${formatAngle(slopeDegrees(first, second))} | ${formatPriceMove(scene, first.price, second.price)}`
    const { fontSize, heightPx: height, insetPx, gapPx } = MEASUREMENT
    ctx.font = drawingFont(fontSize)
    const width = measureTextCached(ctx, asZeros(text)) + 2 * insetPx
    const isBelow = this.isEditing || this.text.trim() !== ''
    const x = centreClearOfLine(first, second, width, isBelow ? -gapPx : gapPx) - width / 2
    // With the middle at y 200, the box spans 172 to 192 above the line, or 208 to 228 below it.
    const y = isBelow ? middle.y + gapPx : middle.y - gapPx - height
    const box = keepInside({ x, y, width, height }, scene.plot)
    fillBox(ctx, box, scene.colors.tooltipBg)
    ctx.fillStyle = priceMoveColor(scene, second.price - first.price)
    ctx.textAlign = 'center'
    ctx.textBaseline = 'middle'
    // Centred on `box`, not on `x` and `y`, since `keepInside` may have moved it.
    ctx.fillText(text, box.x + width / 2, box.y + height / 2)
  }
}
