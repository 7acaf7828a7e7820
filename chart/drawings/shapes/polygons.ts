import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import {
  angleOf,
  boundsOfPoints,
  pointAlong,
  pointAround,
  shiftPoint,
  type DrawingBounds,
  type DrawingPoint,
} from '#chart/drawings/model/geometry.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'

/** A press nearer than this to the first vertex ends a polygon or a path. */
const CLOSING_PX = 25
/** The second click of a double click lands within this of the first. */
const SAME_VERTEX_PX = 2
const PATH_HEAD = { lengthPx: 10, halfAngle: Math.PI / 6 }
/** The width of a rotated rectangle until its third point is placed. */
const PREVIEW_WIDTH_PX = 50

export class TriangleDrawing extends Figure {
  constructor() {
    super('triangle', 3)
  }

  protected paint(pen: Pen): void {
    pen.fill(this.points, pen.ownFill()).useLineStyle().outline(this.points)
  }

  protected isHit(probe: Probe): boolean {
    return probe.onOutline(this.points)
  }
}

/** The first two anchors are one side, and the third sets the width. */
export class RotatedRectangleDrawing extends Figure {
  constructor() {
    super('rotatedRectangle', 3)
  }

  override getVisualBounds(): DrawingBounds | null {
    return boundsOfPoints([...this.points, ...(this.anchors ? rotatedCorners(this.anchors) : [])])
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const corners = rotatedCorners(anchors)
    pen.fill(corners, pen.ownFill()).useLineStyle().outline(corners)
    if (anchors[2]) pen.use({ color: this.scene.colors.secondaryText, dash: [2, 2] }).segment(anchors[0], anchors[2])
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return probe.onOutline(rotatedCorners(anchors))
  }
}

/** A figure that takes any number of vertices, and decides by itself which press is the last. */
abstract class OpenEndedFigure extends Figure {
  override updateLastPoint(point: DrawingPoint): void {
    this.points[this.getConfirmedPointCount()] = point
  }

  override finishDrawing(): void {
    this.points = this.points.slice(0, this.getConfirmedPointCount())
    super.finishDrawing()
  }

  protected closesAt(point: Point): boolean {
    return this.getConfirmedPointCount() >= 3 && distance(point, this.points[0]!) < CLOSING_PX
  }
}

export class PolygonDrawing extends OpenEndedFigure {
  constructor() {
    super('polygon', 3)
  }

  override addPoint(point: DrawingPoint): boolean {
    if (this.closesAt(point)) return true
    super.addPoint(point)
    return false
  }

  protected paint(pen: Pen): void {
    pen.fill(this.points, pen.ownFill()).useLineStyle().outline(this.points)
  }

  protected isHit(probe: Probe): boolean {
    return probe.onOutline(this.points)
  }
}

/** A polyline with an arrowhead. A double click ends it too. */
export class PathDrawing extends OpenEndedFigure {
  constructor() {
    super('path')
  }

  override addPoint(point: DrawingPoint): boolean {
    super.addPoint(point)
    return this.closesAt(point)
  }

  override finishDrawing(): void {
    super.finishDrawing()
    const { points } = this
    if (points.length >= 3 && distance(points.at(-1)!, points.at(-2)!) <= SAME_VERTEX_PX) points.pop()
  }

  protected paint(pen: Pen): void {
    const tip = this.points.at(-1)!
    const back = angleOf(tip, this.points.at(-2)!)
    const barb = (side: number) => pointAround(tip, PATH_HEAD.lengthPx, back + side * PATH_HEAD.halfAngle)
    pen.useLineStyle().polyline(this.points)
    pen.use({ width: this.style.lineWidth }).polyline([barb(-1), tip, barb(1)])
  }

  protected isHit(probe: Probe): boolean {
    return probe.onPolyline(this.points)
  }
}

function rotatedCorners([a, b, third]: Anchors): Point[] {
  const c = third ?? { x: a.x, y: a.y + PREVIEW_WIDTH_PX }
  const share = ((c.x - a.x) * (b.x - a.x) + (c.y - a.y) * (b.y - a.y)) / distance(a, b) ** 2
  const foot = pointAlong(a, b, share)
  return Number.isFinite(share) ? [a, b, shiftPoint(b, foot, c), shiftPoint(a, foot, c)] : [a, b]
}
