// The lines that run on beyond their anchors. Each may have a name.
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { isNear, midpointOf } from '#chart/drawings/model/geometry.ts'
import { drawAxisDateTag, drawAxisPriceTag } from '#chart/drawings/model/labels/axisTags.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { drawText } from '#chart/engine/marks/labels/drawLabels.ts'
import { isAiDrawing } from '#packages/core/drawings/DrawingRecord.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'

/** A cross line is hit only this many reaches from its crossing, or it would catch clicks all over the chart. */
const CROSSING_REACHES = 3
/** Beyond this share of the plot's width, the name of a vertical line stands on its left. */
const NAME_FLIP_SHARE = 0.6
const AI_NAME = { fontSize: 10, height: 14, inset: 6 }

abstract class EndlessLine extends Figure {
  override text = ''
  protected override readonly isEndless = true

  override isPlainStroke(): boolean {
    // Metadata rules out a plain stroke as much as a name does, even when there is no text to
    // paint.
    return !this.text && !this.metadata
  }
}

export class RayDrawing extends EndlessLine {
  constructor() {
    super('ray')
  }

  protected paint(pen: Pen, [from, through]: Anchors): void {
    pen.useLineStyle().ray(from, through)
    this.renderNameLabel(pen.ctx, from.x + 4, from.y - 4)
  }

  protected isHit(probe: Probe, [from, through]: Anchors): boolean {
    return probe.onRay(from, through)
  }
}

export class ExtendedLineDrawing extends EndlessLine {
  constructor() {
    super('extendedLine')
  }

  protected paint(pen: Pen, [a, b]: Anchors): void {
    const { x, y } = midpointOf(a, b)
    pen.useLineStyle().line(a, b)
    // The name goes with the middle of the two anchors, not with the middle of what is visible of
    // the line.
    this.renderNameLabel(pen.ctx, x, y - 6, 'center')
  }

  protected isHit(probe: Probe, [a, b]: Anchors): boolean {
    return probe.onLine(a, b)
  }
}

/** Levels of the AI come several at once, so they take less room: a plain text, and a price tag only when selected. */
abstract class PriceLevelLine extends EndlessLine {
  constructor(type: string) {
    super(type, 1)
    // Runs after `super`, which has to set up the style first. The style is replaced by a copy, so
    // that an object shared with others would not change.
    this.style = { ...this.style, showLabel: true }
  }

  override hasAxisLabels(): boolean {
    // With `showLabel` off there is no tag at all. With it on, a user's level has its tag at all
    // times, and one of the AI while it is selected.
    return this.style.showLabel && (this.selected || !isAiDrawing(this))
  }

  override renderAxisLabels(ctx: Surface): void {
    // The tag takes the anchor's price, not its y, and there is none before the point is placed.
    if (this.points[0]) drawAxisPriceTag(ctx, this, this.points[0].price)
  }

  protected renderLevelName(ctx: Surface, { x, y }: Point): void {
    // A user's name stands at the anchor. One of the AI goes to the plot's right edge, and `x`
    // plays no part in it.
    if (!isAiDrawing(this)) return this.renderNameLabel(ctx, x + 6, y)
    const text = this.nameText()
    const { scene } = this
    const { plot } = scene
    // Written as a negated range so that a y of NaN, which fails both comparisons, is turned away
    // too.
    if (!text || !(y >= plot.y && y <= plot.y + plot.height)) return
    const { fontSize, height, inset } = AI_NAME
    const font = canvasFont(fontSize, 500)
    const width = measureTextInFont(ctx, font, text) + inset
    // The box stands on the line, but not above the plot: with the plot's top at 0, a y of 100
    // gives a top of 86, and a y of 5 gives 0 instead of −9.
    const top = Math.max(plot.y, y - height)
    const box = scene.besideFigures({ x: plot.x + plot.width - width, y: top, width, height }, plot)
    // A canvas keeps the dash of the line just drawn, and an outline stroked round the text would
    // take it on.
    ctx.setLineDash([])
    const color = this.resolveColor(this.style.lineColor)
    drawText(ctx, text, box.x, box.y + height / 2, { font, color, halo: scene.chart.theme.colors.background })
  }
}

export class HorizontalLineDrawing extends PriceLevelLine {
  constructor() {
    super('horizontalLine')
  }

  protected paint(pen: Pen, [{ x, y }]: Anchors): void {
    pen.useLineStyle().horizontal(y)
    this.renderLevelName(pen.ctx, { x, y })
  }

  protected isHit(probe: Probe, [{ y }]: Anchors): boolean {
    return probe.atY(y)
  }
}

export class HorizontalRayDrawing extends PriceLevelLine {
  constructor() {
    super('horizontalRay')
  }

  protected paint(pen: Pen, [{ x, y }]: Anchors): void {
    const { plot } = this.scene
    // Nothing of a ray that starts right of the plot can be seen. Its AI name would still appear
    // without this, as that is placed by the plot's edge.
    if (x > plot.x + plot.width) return
    pen.useLineStyle().horizontal(y, x)
    this.renderLevelName(pen.ctx, { x, y })
  }

  protected isHit(probe: Probe, [{ x, y }]: Anchors): boolean {
    // Open towards the right, as the ray is painted: left of the anchor, the same height is no
    // hit.
    return probe.atY(y) && probe.betweenX(x, Infinity)
  }
}

export class VerticalLineDrawing extends EndlessLine {
  override readonly crossesPanels = true

  constructor() {
    super('verticalLine', 1)
  }

  override hasAxisLabels(): boolean {
    return this.style.showLabel
  }

  override renderAxisLabels(ctx: Surface): void {
    if (this.points[0]) drawAxisDateTag(ctx, this, this.points[0])
  }

  protected paint(pen: Pen, [{ x }]: Anchors): void {
    const { plot } = this.scene
    // The plot's own top stands in for the y, so that the test turns on x alone.
    if (!isNear({ x, y: plot.y }, plot)) return
    // In a plot 1000 px wide that starts at 0, the name changes sides beyond x 600, which leaves
    // it room before the right edge.
    const isLeft = x > plot.x + plot.width * NAME_FLIP_SHARE
    pen.useLineStyle().vertical(x)
    this.renderNameLabel(pen.ctx, isLeft ? x - 4 : x + 4, plot.y + 4, isLeft ? 'right' : 'left', 'below')
  }

  protected isHit(probe: Probe, [{ x }]: Anchors): boolean {
    return probe.atX(x)
  }
}

export class CrossLineDrawing extends EndlessLine {
  override readonly crossesPanels = true

  constructor() {
    super('crossLine', 1)
  }

  protected paint(pen: Pen, [{ x, y }]: Anchors): void {
    const { plot } = this.scene
    pen.useLineStyle().vertical(x)
    // A price below the plot has no place in the panels.
    if (y <= plot.y + plot.height) pen.horizontal(y)
    this.renderNameLabel(pen.ctx, x + 6, y - 4)
  }

  protected isHit(probe: Probe, [{ x, y }]: Anchors): boolean {
    // The larger of the two distances makes the zone a square. With a reach of 8 it extends 24 px
    // each way: 20 px right and 2 px down is a hit on the horizontal, while 20 px both ways is
    // inside the square but on neither line.
    const awayPx = Math.max(Math.abs(probe.x - x), Math.abs(probe.y - y))
    return awayPx <= CROSSING_REACHES * probe.reach && (probe.atX(x) || probe.atY(y))
  }
}
