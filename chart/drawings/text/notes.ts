import { t } from '#app/i18n/i18n.ts'
import { Pen } from '#chart/drawings/figure/Pen.ts'
import { Probe } from '#chart/drawings/figure/Probe.ts'
import { readableTextColor } from '#chart/drawings/model/drawingColors.ts'
import { HIT_TOLERANCE_PX } from '#chart/drawings/model/DrawingObject.ts'
import { boundsOfRect, type DrawingPoint } from '#chart/drawings/model/geometry.ts'
import { fillBox } from '#chart/drawings/model/labels/labelBoxes.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { isAiDrawing } from '#packages/core/drawings/DrawingRecord.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import { TextBoxFigure, type TextLook } from './TextBoxFigure.ts'

/** A note brings its own paper, so these are the same in every theme. */
const PAPER = { fill: '#ffeb3b', edge: '#f9a825', ruling: '#6d5b00', ink: '#333333' }
/** Lengths are CSS px. */
const FOLDED_SIZE = 26
const CORNER_RADIUS = 4
const PADDING = 8
const CALLOUT_OFFSET = { x: 88, y: -40 }
/** The AI's callout is at most half as wide as the plot, within these limits. */
const AI_CALLOUT_WIDTH = { least: 120, most: 240 }

/** A sticky note. It shows as a small icon until it is hovered or selected. */
export class NoteTextDrawing extends TextBoxFigure {
  override text = t('renderUi.drawing.defaultText.note')

  constructor() {
    super('noteText', { width: 100, height: 60, minWidth: 40, minHeight: 24 })
  }

  override hitTest(x: number, y: number, tolerance = HIT_TOLERANCE_PX): boolean {
    if (!this.isFolded || !this.points[0]) return super.hitTest(x, y, tolerance)
    return new Probe(x, y, tolerance).inBox(boundsOfRect(this.iconBox))
  }

  protected get look(): TextLook {
    return { fontSize: this.style.fontSize ?? 13, weight: 500, padding: PADDING, lineHeightFactor: 1.4 }
  }

  protected paint(ctx: Surface, anchor: DrawingPoint): void {
    if (this.isFolded) return paintFolded(ctx, this.iconBox)
    this.fitAiText(ctx, anchor)
    const { box } = this
    paintPaper(ctx, box, isAiDrawing(this) ? 0.78 : 0.9, Math.min(12, 0.15 * box.width, 0.2 * box.height))
    this.writeText(ctx, PAPER.ink)
  }

  private get isFolded(): boolean {
    return !isAiDrawing(this) && !this.hovered && !this.selected && !this.isEditing
  }

  private get iconBox(): Rect {
    return { ...this.origin(), width: FOLDED_SIZE, height: FOLDED_SIZE }
  }
}

/** A box that points at its first anchor. The second anchor, which one press adds, is the middle of its left edge. */
export class CalloutDrawing extends TextBoxFigure {
  override text = t('renderUi.drawing.defaultText.callout')

  constructor() {
    super('callout', { width: 160, height: 80, minWidth: 56, minHeight: 32 })
  }

  /** Near the plot's right or top edge the box moves in, so that it is not placed out of sight. */
  override startDrawing(point: DrawingPoint): void {
    super.startDrawing(point)
    const { plot } = this.scene
    const { x, y } = this.boxAnchor()
    const inView = { x: Math.min(x, plot.x + plot.width - this.width), y: Math.max(y, plot.y + this.height / 2) }
    this.points.push(this.scene.pointUnder(inView))
  }

  /** The drawing stays where it was placed, and does not follow the pointer. */
  override updateLastPoint(): void {}

  override hitTest(x: number, y: number, tolerance = HIT_TOLERANCE_PX): boolean {
    const spot = this.points[0]
    return (
      !!spot && (super.hitTest(x, y, tolerance) || new Probe(x, y, tolerance).onSegment(spot, this.leaderEnd(spot)))
    )
  }

  protected get look(): TextLook {
    const maxWidth = clamp(this.scene.plot.width / 2, AI_CALLOUT_WIDTH.least, AI_CALLOUT_WIDTH.most)
    return { fontSize: this.style.fontSize ?? 12, weight: 500, padding: PADDING, lineHeightFactor: 1.2, maxWidth }
  }

  protected paint(ctx: Surface, spot: DrawingPoint): void {
    const { fontColor, lineColor } = this.style
    this.fitAiText(ctx, this.boxAnchor())
    const pen = new Pen(ctx, this).useLineStyle().segment(spot, this.leaderEnd(spot)).disc(spot, 3)
    if (this.isEditing) return void pen.use({ dash: [4, 4] }).box(boundsOfRect(this.box))
    fillBox(ctx, this.box, this.hexToRgba(lineColor, isAiDrawing(this) ? 0.8 : 0.9), CORNER_RADIUS)
    this.writeText(ctx, fontColor ? this.resolveColor(fontColor) : readableTextColor(this.resolveColor(lineColor)))
  }

  protected override origin(): Point {
    const { x, y } = this.boxAnchor()
    return { x, y: y - this.height / 2 }
  }

  /** The AI gives only the spot. */
  private boxAnchor(): Point {
    const [spot, second] = this.points
    return second ?? { x: spot!.x + CALLOUT_OFFSET.x, y: spot!.y + CALLOUT_OFFSET.y }
  }

  private leaderEnd(spot: Point): Point {
    if (!isAiDrawing(this)) return this.boxAnchor()
    const { minX, maxX, minY, maxY } = boundsOfRect(this.box)
    return { x: clamp(spot.x, minX, maxX), y: clamp(spot.y, minY, maxY) }
  }
}

function paintPaper(ctx: Surface, box: Rect, opacity: number, earPx: number): void {
  const right = box.x + box.width
  fillBox(ctx, box, withAlpha(PAPER.fill, opacity), CORNER_RADIUS)
  ctx.fillStyle = ctx.strokeStyle = PAPER.edge
  ctx.lineWidth = 1
  ctx.stroke()
  ctx.beginPath()
  ctx.moveTo(right - earPx, box.y)
  ctx.lineTo(right, box.y + earPx)
  ctx.lineTo(right - earPx, box.y + earPx)
  ctx.fill()
}

function paintFolded(ctx: Surface, box: Rect): void {
  paintPaper(ctx, box, 0.92, 8)
  ctx.strokeStyle = PAPER.ruling
  ctx.lineWidth = 1.3
  ctx.beginPath()
  for (const dy of [10, 14, 18]) {
    ctx.moveTo(box.x + 6, box.y + dy)
    ctx.lineTo(box.x + 19, box.y + dy)
  }
  ctx.stroke()
}
