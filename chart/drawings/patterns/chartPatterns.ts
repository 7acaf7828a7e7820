/*
 * Draws the triangle, the head and shoulders and the three drivers as polylines through clicked
 * pivots. Each paint strokes the legs first and then adds whatever the pivots placed so far allow,
 * so a drawing in progress is shown too. The pivots are addressed by their index in click order,
 * which the labels, the neckline and the leg ratios all rely on.
 */
import { t } from '#app/i18n/i18n.ts'
import type { Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { boundsOfPoints, midpointOf, pointAlong, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'
import { PivotFigure } from './PivotFigure.ts'

/**
 * There is one key for each pivot in click order, and the length of the list is the number of
 * pivots that the tool requires. A change of order must also be made in HEAD_INDEX and in the
 * indices 2 and 4 of the neckline.
 */
const HEAD_SHOULDERS_ROLES = [
  'renderUi.drawing.headShoulders.leftShoulderBottom',
  'renderUi.drawing.headShoulders.leftShoulderTop',
  'renderUi.drawing.headShoulders.necklineLeft',
  'renderUi.drawing.headShoulders.headTop',
  'renderUi.drawing.headShoulders.necklineRight',
  'renderUi.drawing.headShoulders.rightShoulderTop',
  'renderUi.drawing.headShoulders.rightShoulderBottom',
]
const HEAD_INDEX = 3
const NECKLINE_OVERHANG_PX = 200
const DRIVE_COLORS = ['#ee6570', '#ff9800', '#4caf50']
/** The odd pivots are labelled above, and the even ones below. */
const LABEL_OFFSET_PX = 10

export class TrianglePatternDrawing extends PivotFigure {
  constructor() {
    super('trianglePattern', 3)
  }

  protected paint(pen: Pen, [a, b, c]: Anchors): void {
    this.paintFilledLegs(pen)
    if (!c) return
    pen.segment(c, a)
    // y grows downwards, so a smaller y is higher. With pivots at 100, 200 and 120 the mean is
    // 140: the first and third get their numbers above, the second below.
    const meanY = (a.y + b.y + c.y) / 3
    this.points.forEach(({ y }, i) => this.labelPivot(pen, i, String(i + 1), y < meanY ? -8 : 16, {}))
  }

  /**
   * The legs alone leave out the closing side and the inside, which also belong to the triangle.
   */
  protected override isHit(probe: Probe): boolean {
    return probe.onOutline(this.points) || probe.inPolygon(this.points)
  }
}

export class HeadShouldersDrawing extends PivotFigure {
  constructor() {
    super('headShoulders', HEAD_SHOULDERS_ROLES.length)
  }

  protected paint(pen: Pen): void {
    this.paintFilledLegs(pen)
    const [from, to] = this.neckline()
    if (from && to) {
      const { x, y } = midpointOf(from, to)
      pen.use({ width: this.style.lineWidth, dash: [6, 4] }).segment(from, to)
      pen.renderLabelWithBg(t('renderUi.drawing.neckline'), { x, y: y - 5 }, { color: '#ff9800', baseline: 'bottom' })
    }
    if (!this.isComplete) return
    HEAD_SHOULDERS_ROLES.forEach((key, i) =>
      this.labelPivot(pen, i, t(key), alternatingOffset(i), {
        size: 10.5,
        color: i === HEAD_INDEX ? '#ee6570' : undefined,
      }),
    )
  }

  protected override isHit(probe: Probe): boolean {
    return super.isHit(probe) || probe.onPolyline(this.neckline())
  }

  /**
   * The neckline's ends reach past the pivots, so the pivots alone would give bounds that are too
   * small.
   */
  protected override boundsOf(): DrawingBounds | null {
    return boundsOfPoints([...this.points, ...this.neckline()])
  }

  /** Its two ends, or none while it has no direction. */
  private neckline(): Point[] {
    const { 2: left, 4: right } = this.points
    // Two pivots in one place would make the overhang below a division by zero.
    if (!left || !right || distance(left, right) === 0) return []
    // The overhang as a share of the distance between the pivots. At 400 px apart it is 0.5, so
    // the line runs from -0.5 to 1.5 of the way and is 800 px long.
    const overhang = NECKLINE_OVERHANG_PX / distance(left, right)
    return [pointAlong(left, right, -overhang), pointAlong(left, right, 1 + overhang)]
  }
}

export class ThreeDriversDrawing extends PivotFigure {
  constructor() {
    super('threeDrivers', 7)
  }

  protected paint(pen: Pen): void {
    this.paintFilledLegs(pen)
    // Pairs without their second pivot drop out from the end, so the index keeps matching the
    // drive's number and colour during placing.
    this.guides([0, 1], [2, 3], [4, 5]).forEach((drive, i) => {
      const color = DRIVE_COLORS[i]
      const { x, y } = midpointOf(...drive)
      pen.use({ color, width: 2 }).segment(...drive)
      pen.renderLabelWithBg(`D${i + 1}`, { x: x - 15, y }, { color, weight: 700 })
    })
    this.points.forEach((_, i) => this.labelPivot(pen, i, String(i), alternatingOffset(i), { size: 10.5 }))
    // The drives are the legs 0, 2 and 4. With sizes 10, 12 and 15 the box reads 1.200 and 1.250.
    if (this.isComplete)
      pen.valueBox(this.above(46), [this.ratioLine('D2/D1', 2, 0), this.ratioLine('D3/D2', 4, 2)], { size: 10.5 })
  }
}

/**
 * A negative offset also makes labelPivot set the text's bottom on that place, so the label grows
 * away from the pivot.
 */
function alternatingOffset(index: number): number {
  return index % 2 === 1 ? -LABEL_OFFSET_PX : LABEL_OFFSET_PX
}
