/*
 * Draws two kinds of arrows on a chart: a shaft with a head between two anchors, and a solid up or
 * down mark on one anchor with text beside it. The base classes give Figure the painting and the
 * hit test, while their small subclasses fix a type name with a head angle or a direction. For the
 * marks, one outline serves both the painting and the hit box, so the two cannot drift apart.
 */
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { angleOf, boundsOfPoints, isNear, midpointOf, pointAround } from '#chart/drawings/model/geometry.ts'
import type { DrawingBounds } from '#chart/drawings/model/geometry.ts'
import { drawingFont } from '#chart/drawings/model/labels/drawingTexts.ts'
import { wrapTextLines } from '#chart/drawings/model/labels/wrapTextLines.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { isAiDrawing } from '#packages/core/drawings/DrawingRecord.ts'
import type { Point } from '#packages/core/math/Point.ts'

const HEAD_PX = 14
/** The outline of the up arrow, in CSS px from its anchor. */
const MARK_OUTLINE = [
  [0, -16],
  [9.6, 0],
  [3.2, 0],
  [3.2, 8],
  [-3.2, 8],
  [-3.2, 0],
  [-9.6, 0],
] as const
const MARK_TEXT = { offsetPx: 20, aiOffsetPx: 18, lineHeightFactor: 1.4 }

export class ArrowDrawing extends Figure {
  override text = ''

  constructor(
    type = 'arrow',
    private readonly halfHeadAngle = Math.PI / 7,
  ) {
    super(type)
  }

  protected paint(pen: Pen, [tail, tip]: Anchors): void {
    // The angle runs from the tip back to the tail, so both corners of the head lie behind the
    // tip. At π/7 the head's base is 14 · cos(π/7) ≈ 12.6 px from the tip.
    const back = angleOf(tip, tail)
    const left = pointAround(tip, HEAD_PX, back - this.halfHeadAngle)
    const right = pointAround(tip, HEAD_PX, back + this.halfHeadAngle)
    // The shaft ends at the head's base, or a wide one would blunt the tip.
    pen.useLineStyle().segment(tail, midpointOf(left, right)).fill([tip, left, right])
    if (isNear(tail, this.scene.plot))
      this.renderNameLabel(pen.ctx, tail.x, tail.y - 6, tail.x <= tip.x ? 'left' : 'right')
  }

  protected isHit(probe: Probe, [tail, tip]: Anchors): boolean {
    return probe.onSegment(tail, tip)
  }
}

/** An arrow with a wider head. */
export class ArrowMarkerDrawing extends ArrowDrawing {
  constructor() {
    super('arrowMarker', Math.PI / 6)
  }
}

/** A solid arrow of a fixed size on one anchor, with a text beside it. */
abstract class TextArrowDrawing extends Figure {
  override text = ''

  constructor(
    type: string,
    private readonly direction: 'up' | 'down',
  ) {
    super(type, 1)
  }

  override serializeExtra(): Record<string, unknown> {
    return { text: this.text }
  }

  protected paint(pen: Pen, [anchor]: Anchors): void {
    if (!isNear(anchor, this.scene.plot)) return
    pen.fill(this.outlineAt(anchor))
    if (this.text && !this.isEditing) this.renderText(pen.ctx, anchor.x, anchor.y)
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    // The whole box counts, with the empty corners beside the stem. The text lies outside it and
    // cannot be hit.
    return probe.inBox(this.boundsOf(anchors))
  }

  protected override boundsOf([anchor]: Anchors): DrawingBounds {
    // The outline has a fixed set of points and is never empty, so there are bounds.
    return boundsOfPoints(this.outlineAt(anchor))!
  }

  private outlineAt({ x, y }: Point): Point[] {
    // Down mirrors the outline across the anchor: with y = 200 the tip is at 184 for up and at 216
    // for down.
    return MARK_OUTLINE.map(([dx, dy]) => ({ x: x + dx, y: this.direction === 'up' ? y + dy : y - dy }))
  }

  private renderText(ctx: Surface, x: number, y: number): void {
    if (isAiDrawing(this)) return this.renderNameLabel(ctx, x + MARK_TEXT.aiOffsetPx, y, 'left', 'middle')
    const { fontSize = 12, fontColor, lineColor } = this.style
    ctx.font = drawingFont(fontSize)
    ctx.fillStyle = this.resolveColor(fontColor || lineColor)
    ctx.textAlign = 'left'
    ctx.textBaseline = 'middle'
    const lines = wrapTextLines(ctx, this.text, this.scene.plot.width)
    const lineHeight = fontSize * MARK_TEXT.lineHeightFactor
    // The block of lines is centred on the anchor. At size 12 the lines are 16.8 px apart, so two
    // of them sit 8.4 px above and below it.
    lines.forEach((line, row) =>
      ctx.fillText(line, x + MARK_TEXT.offsetPx, y + (row - (lines.length - 1) / 2) * lineHeight),
    )
  }
}

export class ArrowUpDrawing extends TextArrowDrawing {
  constructor() {
    super('arrowUp', 'up')
  }
}

export class ArrowDownDrawing extends TextArrowDrawing {
  constructor() {
    super('arrowDown', 'down')
  }
}
