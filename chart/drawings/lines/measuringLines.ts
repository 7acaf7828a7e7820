// The segments that carry a measurement.
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { angleOf, midpointOf, pointAround, slopeDegrees } from '#chart/drawings/model/geometry.ts'
import {
  formatAngle,
  formatBarsAndTime,
  formatPriceMove,
  priceMoveColor,
} from '#chart/drawings/model/labels/drawingTexts.ts'

/**
 * The reference runs 15 px beyond the arc, and its length is also the label's distance from the
 * anchor.
 */
const ANGLE = { arcRadiusPx: 30, referencePx: 45 }

export class InfoLineDrawing extends Figure {
  constructor(type = 'infoLine') {
    super(type)
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    pen.useLineStyle().segment(anchors[0], anchors[1])
    this.paintMeasurement(pen, anchors)
  }

  protected isHit(probe: Probe, [from, to]: Anchors): boolean {
    return probe.onSegment(from, to)
  }

  protected paintMeasurement(pen: Pen, [from, to]: Anchors): void {
    const { scene } = this
    // The sign follows the order of the anchors: from 100 to 110 is a rise, and the same segment
    // placed from the other end is a fall.
    const color = priceMoveColor(scene, to.price - from.price)
    const lines = [
      { text: formatPriceMove(scene, from.price, to.price), color },
      { text: formatBarsAndTime(this.barCount, from, to), color: scene.colors.secondaryText },
    ]
    pen.valueBox(midpointOf(from, to), lines, { tint: color })
  }
}

/** An info line that shows the way along the time axis and the price axis, in place of the direct one. */
export class MeasureDrawing extends InfoLineDrawing {
  constructor() {
    super('measure')
  }

  protected override paint(pen: Pen, anchors: Anchors): void {
    const [from, to] = anchors
    pen.use({ color: priceMoveColor(this.scene, to.price - from.price), dash: [4, 3] })
    // The corner lies at the second anchor's x and the first one's y. From (10, 50) to (40, 20)
    // the path runs along y 50 to x 40, then along x 40 to y 20.
    pen.horizontal(from.y, from.x, to.x).vertical(to.x, from.y, to.y)
    this.paintMeasurement(pen, anchors)
  }

  protected override isHit(probe: Probe, [from, to]: Anchors): boolean {
    // Uses the same corner as `paint`. The inherited test would answer to the direct segment,
    // which is not painted here.
    return probe.onOutline([from, { x: to.x, y: from.y }, to])
  }
}

export class TrendAngleDrawing extends Figure {
  constructor() {
    super('trendAngle')
  }

  protected paint(pen: Pen, [from, to]: Anchors): void {
    const angle = angleOf(from, to)
    pen.useLineStyle().segment(from, to)
    pen.use({ dash: [2, 2] }).horizontal(from.y, from.x, from.x + ANGLE.referencePx)
    // The arc starts at the smaller of 0 and the angle, so that its length is positive either way:
    // −0.5 gives a start of −0.5 and a length of 0.5, and 0.5 gives a start of 0.
    pen.use({}).arc(from, ANGLE.arcRadiusPx, Math.min(0, angle), Math.abs(angle))
    // The label stands across the reference from the arc, where the line never runs through it.
    const place = pointAround(from, ANGLE.referencePx, -angle / 2)
    // The number shown comes from `slopeDegrees`, as in the trend line's box, while `angle` serves
    // the arc and the label's place.
    pen.renderLabelWithBg(formatAngle(slopeDegrees(from, to)), place, { size: 12, weight: 700 })
  }

  protected isHit(probe: Probe, [from, to]: Anchors): boolean {
    // The reference, the arc and the label take no part in the hit.
    return probe.onSegment(from, to)
  }
}
