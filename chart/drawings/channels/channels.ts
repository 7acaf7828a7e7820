/*
 * Draws three figures that span an area between lines, from three or four anchors. Later anchors
 * are missing while a figure is being placed, so each `paint` copes with the first two alone. Hit
 * tests work from the same anchors as the painting.
 */
import { t } from '#app/i18n/i18n.ts'
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import {
  boundsOfPoints,
  extendToEdges,
  midpointOf,
  shiftPoint,
  UNBOUNDED_DRAWING_BOUNDS,
  type DrawingBounds,
} from '#chart/drawings/model/geometry.ts'
import type { Point } from '#packages/core/math/Point.ts'

/** Where the third point of a flat top is shown until it is placed, in CSS px from the second. */
const PREVIEW_OFFSET_PX = 50

/** The first two anchors give one line, and the third is where its parallel starts. */
export class ParallelChannelDrawing extends Figure {
  constructor() {
    super('parallelChannel', 3)
  }

  protected paint(pen: Pen, [a, b, c]: Anchors): void {
    if (!c) return void pen.useLineStyle().segment(a, b)
    // The fourth corner is derived, not stored, so the sides stay parallel whichever anchor moves.
    // With a at (0, 0), b at (100, 20) and c at (0, 50), it is (100, 70).
    const d = shiftPoint(c, a, b)
    const first = this.extend(a, b)
    const second = this.extend(c, d)
    // The second line is taken backwards so that the outline does not cross itself.
    pen.fill([...first, second[1], second[0]], pen.ownFill())
    pen
      .useLineStyle()
      .segment(...first)
      .segment(...second)
    if (!this.style.showChannelMidline) return
    // Half the line's width, but at least 0.5 px so that a thin line keeps a visible middle.
    pen.use({ width: Math.max(0.5, this.style.lineWidth / 2), dash: [4, 4] })
    pen.segment(...this.extend(midpointOf(a, c), midpointOf(b, d)))
  }

  protected isHit(probe: Probe, [a, b, c]: Anchors): boolean {
    if (!c) return probe.onSegment(a, b)
    const d = shiftPoint(c, a, b)
    // The lines can be hit along their extensions, the inside only between the anchors.
    return (
      probe.onSegment(...this.extend(a, b)) || probe.onSegment(...this.extend(c, d)) || probe.inPolygon([a, b, d, c])
    )
  }

  /**
   * Until the third anchor exists, `c = a` folds the channel onto its first line.
   */
  protected override boundsOf([a, b, c = a]: Anchors): DrawingBounds | null {
    const { extendLeft, extendRight } = this.style
    return extendLeft || extendRight ? UNBOUNDED_DRAWING_BOUNDS : boundsOfPoints([a, b, c, shiftPoint(c, a, b)])
  }

  private extend(a: Point, b: Point): [Point, Point] {
    return extendToEdges(a, b, this.style, this.scene.plot)
  }
}

/**
 * Three points joined in order and filled, with a label beside the first side.
 */
export class FlatTopBottomDrawing extends Figure {
  constructor() {
    super('flatTopBottom', 3)
  }

  protected paint(pen: Pen, [a, b, third]: Anchors): void {
    const c = third ?? { x: b.x + PREVIEW_OFFSET_PX, y: b.y + PREVIEW_OFFSET_PX }
    pen.fill([a, b, c], pen.ownFill()).useLineStyle().polyline([a, b, c])
    // `isAbove` is about the screen, `isTop` about prices. With b at y 100 and c at 150 the label
    // stands above the side and says top; on an inverted scale it stays there but says bottom.
    const isAbove = c.y > b.y
    const isTop = isAbove !== !!this.scene.viewport?.getInvertScale()
    pen.renderLabelWithBg(
      t(isTop ? 'renderUi.drawing.channelTop' : 'renderUi.drawing.channelBottom'),
      { x: (a.x + b.x) / 2, y: isAbove ? a.y - 5 : a.y + 5 },
      { size: 10.5, baseline: isAbove ? 'bottom' : 'top' },
    )
  }

  protected isHit(probe: Probe): boolean {
    // The fill does not count as a hit.
    return probe.onPolyline(this.points)
  }
}

/** Two lines that need not be parallel, each through two anchors. */
export class DisjointChannelDrawing extends Figure {
  protected override readonly isEndless = true

  constructor() {
    super('disjointChannel', 4)
  }

  protected paint(pen: Pen, [a, b, c, d]: Anchors): void {
    pen.useLineStyle().line(a, b)
    // Taking d before c keeps the outline from crossing when both lines run the same way.
    if (c && d) pen.line(c, d).fill([a, b, d, c], pen.ownFill(0.5))
  }

  protected isHit(probe: Probe, [a, b, c, d]: Anchors): boolean {
    return probe.onLine(a, b) || (!!c && !!d && probe.onLine(c, d))
  }
}
