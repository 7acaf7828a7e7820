/*
 * Paints and hit-tests circles, ellipses, half circles and Bézier curves, working out the geometry
 * from the anchors on each call. Circles and arcs are drawn as arcs, while ellipses and curves
 * become polylines through `sampleCurve`, which also gets a rough length in pixels. The circle and
 * the ellipse are hit anywhere inside, the others only near their line.
 */
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import {
  angleOf,
  boundsAround,
  midpointOf,
  pointAlong,
  sampleCurve,
  type DrawingBounds,
} from '#chart/drawings/model/geometry.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'

const FULL_TURN = 2 * Math.PI
const CONTROL_LINE = { width: 0.5, dash: [2, 2] }

/** The first anchor is the centre, and the second lies on the circle. */
export class CircleDrawing extends Figure {
  constructor() {
    super('circle')
  }

  override getVisualBounds(): DrawingBounds | null {
    const { anchors } = this
    // Without both anchors there is no radius yet, so the inherited bounds serve.
    return anchors ? boundsAround(anchors[0], distance(anchors[0], anchors[1])) : super.getVisualBounds()
  }

  override renderSelectionHighlight(ctx: Surface): void {
    const { anchors } = this
    if (anchors) new Pen(ctx, this).arc(anchors[0], distance(anchors[0], anchors[1]))
  }

  protected paint(pen: Pen, [centre, rim]: Anchors): void {
    const radius = distance(centre, rim)
    pen.disc(centre, radius, pen.ownFill()).useLineStyle().arc(centre, radius)
  }

  protected isHit(probe: Probe, [centre, rim]: Anchors): boolean {
    // The whole disc counts, not just the rim: with a radius of 50 and a reach of 5, presses up to
    // 55 from the centre hit.
    return distance(probe, centre) <= distance(centre, rim) + probe.reach
  }
}

/** The anchors are opposite corners of the box around it. */
export class EllipseDrawing extends Figure {
  constructor() {
    super('ellipse')
  }

  override renderSelectionHighlight(ctx: Surface): void {
    if (this.anchors) new Pen(ctx, this).polyline(sampleEllipse(this.anchors))
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const rim = sampleEllipse(anchors)
    pen.fill(rim, pen.ownFill()).useLineStyle().polyline(rim)
  }

  protected isHit({ x, y, reach }: Probe, anchors: Anchors): boolean {
    const { centre, radiusX, radiusY } = ellipseOf(anchors)
    // Dividing by the widened radii turns the ellipse into a unit circle. With `radiusX` 40 and a
    // reach of 5, a press 44 to the right of the centre gives 44 / 45 and hits.
    return Math.hypot((x - centre.x) / (radiusX + reach), (y - centre.y) / (radiusY + reach)) <= 1
  }
}

/** Half a circle around the first anchor. It starts at the second, and runs counterclockwise. */
export class ArcDrawing extends Figure {
  constructor() {
    super('arc')
  }

  protected paint(pen: Pen, [centre, start]: Anchors): void {
    pen.useLineStyle().arc(centre, distance(centre, start), angleOf(centre, start) - Math.PI, Math.PI)
  }

  protected isHit(probe: Probe, [centre, start]: Anchors): boolean {
    // The sine is not negative for angles up to half a turn before the start, which is the half
    // that `paint` draws. With the start to the right of the centre and y growing downwards, a
    // probe straight above gives 1 and one straight below gives -1.
    const isOnDrawnHalf = Math.sin(angleOf(centre, start) - angleOf(centre, probe)) >= 0
    return isOnDrawnHalf && probe.onCircle(centre, distance(centre, start))
  }

  /**
   * Covers the full circle, so it also takes in the half that is not drawn.
   */
  protected override boundsOf([centre, start]: Anchors): DrawingBounds {
    return boundsAround(centre, distance(centre, start))
  }
}

/** A Bézier curve from the first anchor to the last. Those between are its control points. */
export class CurveDrawing extends Figure {
  constructor(type = 'curve', requiredPoints = 3) {
    super(type, requiredPoints)
  }

  protected paint(pen: Pen): void {
    const { points } = this
    pen.useLineStyle().polyline(this.sampled())
    if (!this.selected) return
    pen.use({ ...CONTROL_LINE, color: this.scene.colors.secondaryText })
    // Joins each end to its neighbouring control point. With three points both lines meet at the
    // middle one; with four they are separate.
    pen.polyline(points.slice(0, 2)).polyline(points.slice(-2))
  }

  protected isHit(probe: Probe): boolean {
    return probe.onPolyline(this.sampled())
  }

  /** Until all anchors are placed, it is the polyline through them. */
  private sampled(): readonly Point[] {
    const controls = this.points.slice(0, this.requiredPoints)
    if (controls.length < this.requiredPoints) return controls
    // `slice(1)` shifts the indexes by one, so `controls[i]` is the point before `point`. The sum
    // is never shorter than the curve itself.
    const roughLengthPx = controls.slice(1).reduce((sum, point, i) => sum + distance(controls[i]!, point), 0)
    return sampleCurve((share) => bezierPoint(controls, share), roughLengthPx)
  }
}

export class DoubleCurveDrawing extends CurveDrawing {
  constructor() {
    super('doubleCurve', 4)
  }
}

function ellipseOf([a, b]: Anchors) {
  // A radius of zero becomes 1, which keeps a flat ellipse from vanishing and the hit test from
  // dividing by zero when the reach is zero too.
  return { centre: midpointOf(a, b), radiusX: Math.abs(b.x - a.x) / 2 || 1, radiusY: Math.abs(b.y - a.y) / 2 || 1 }
}

function sampleEllipse(anchors: Anchors): Point[] {
  const { centre, radiusX, radiusY } = ellipseOf(anchors)
  return sampleCurve(
    (share) => ({
      x: centre.x + radiusX * Math.cos(share * FULL_TURN),
      y: centre.y + radiusY * Math.sin(share * FULL_TURN),
    }),
    FULL_TURN * Math.max(radiusX, radiusY),
  )
}

/** Takes three or four points. */
function bezierPoint([a, b, c, d]: readonly Point[], share: number): Point {
  // Interpolates along both legs, then between the two results. For (0,0), (10,20), (20,0) at
  // share 0.5 the legs give (5,10) and (15,10), and the curve passes through (10,10).
  const quadratic = (from: Point, control: Point, to: Point) =>
    pointAlong(pointAlong(from, control, share), pointAlong(control, to, share), share)
  // A fourth point makes the curve cubic: the quadratics over the first three and the last three
  // points are blended by the same share.
  return d ? pointAlong(quadratic(a!, b!, c!), quadratic(b!, c!, d), share) : quadratic(a!, b!, c!)
}
