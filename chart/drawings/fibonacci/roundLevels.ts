// The Fibonacci tools that wind around their first anchor. The second anchor gives the radius.
import { t } from '#app/i18n/i18n.ts'
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { angleOf, boundsAround, pointAround, sampleCurve, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import { formatShare } from '#chart/drawings/model/labels/drawingTexts.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'
import { FibonacciDrawing } from './FibonacciDrawing.ts'

const GOLDEN_RATIO = 1.618033988749895
/**
 * After two turns the radius has grown by 1.618 twice, to about 2.618 times the distance between
 * the anchors.
 */
const SPIRAL_TURNS = 2
/** The spiral's length in first radii, with room to spare so that its outer turn is smooth. */
const SPIRAL_LENGTH_FACTOR = 40

/**
 * Subclasses differ in how they paint the rings. The radii come from `ringsOf` for painting and
 * hit testing alike, so the two cannot drift apart.
 */
abstract class RingsDrawing extends FibonacciDrawing {
  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return this.ringsOf(anchors).some(({ radius }) => probe.onCircle(anchors[0], radius))
  }

  /**
   * The outermost ratio is at least 1, so the second anchor stays inside the bounds even when the
   * visible levels are smaller or there are none. With anchors 50 px apart and 2.618 as the
   * largest level, the radius is 130.9 px.
   */
  protected override boundsOf([centre, rim]: Anchors): DrawingBounds {
    return boundsAround(centre, distance(centre, rim) * this.outermostRatio())
  }

  /** A negative level has no ring. */
  protected ringsOf([centre, rim]: Anchors) {
    // Level 0 passes the filter and gets a radius of 0. Negative levels must go, since their
    // radius would be negative.
    return this.visibleLevels()
      .filter(({ value }) => value >= 0)
      .map(({ value, color }) => ({ text: formatShare(value), color, radius: distance(centre, rim) * value }))
  }
}

export class FibCircleDrawing extends RingsDrawing {
  constructor() {
    super('fibCircle')
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const [centre] = anchors
    const rings = this.ringsOf(anchors)
    for (const { radius, color } of rings) pen.useLineStyle(color).arc(centre, radius)
    // Labels come in a second pass, so that no ring is drawn over a label painted earlier.
    for (const { radius, text, color } of rings)
      pen.renderLabelWithBg(text, { x: centre.x + radius + 5, y: centre.y }, { color, size: 10, align: 'left' })
  }
}

export class FibSpeedArcDrawing extends RingsDrawing {
  constructor() {
    super('fibSpeedArc')
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const [centre, rim] = anchors
    const facing = angleOf(centre, rim)
    const rings = this.ringsOf(anchors)
    // The start lies a quarter turn before the direction of the second anchor, so a half turn from
    // there has that direction at its middle. The labels stand an eighth of a turn past the
    // middle, which is still on the drawn half.
    for (const { radius, color } of rings) pen.useLineStyle(color).arc(centre, radius, facing - Math.PI / 2, Math.PI)
    for (const { radius, text, color } of rings)
      pen.renderLabelWithBg(text, pointAround(centre, radius, facing + Math.PI / 4), { color, size: 10 })
  }
}

/** It starts to the right of the centre wherever the second anchor lies, and grows by the golden ratio in each turn. */
export class FibSpiralDrawing extends Figure {
  constructor() {
    super('fibSpiral')
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const [centre] = anchors
    pen.useLineStyle().polyline(spiralOf(anchors)).disc(centre, 3)
    const at = { x: centre.x + 10, y: centre.y + 10 }
    pen.renderLabelWithBg(t('renderUi.drawing.goldenSpiral'), at, { size: 10, align: 'left', baseline: 'top' })
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return probe.onPolyline(spiralOf(anchors))
  }

  /**
   * The radius grows steadily along the curve, so its end is the farthest point from the centre
   * and its distance bounds the whole spiral.
   */
  protected override boundsOf([centre, rim]: Anchors): DrawingBounds {
    return boundsAround(centre, distance(centre, rim) * GOLDEN_RATIO ** SPIRAL_TURNS)
  }
}

/**
 * Painting and hit testing both take their points from here. With anchors 100 px apart, the curve
 * starts 100 px to the right of the centre, is about 162 px away after one turn and about 262 px
 * after two.
 */
function spiralOf([centre, rim]: Anchors): Point[] {
  const radius = distance(centre, rim)
  const pointAt = (turns: number) => pointAround(centre, radius * GOLDEN_RATIO ** turns, 2 * Math.PI * turns)
  return sampleCurve((share) => pointAt(share * SPIRAL_TURNS), radius * SPIRAL_LENGTH_FACTOR)
}
