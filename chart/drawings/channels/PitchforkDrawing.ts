import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { midpointOf, shiftPoint } from '#chart/drawings/model/geometry.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'

/** Where the median starts, given the pivot, the first outer point and the middle of the base. */
const MEDIAN_STARTS = {
  pitchfork: (pivot) => pivot,
  schiffPitchfork: (pivot, outer) => ({ x: pivot.x, y: (pivot.y + outer.y) / 2 }),
  modifiedSchiffPitchfork: (pivot, outer) => midpointOf(pivot, outer),
  insidePitchfork: (pivot, _, middle) => midpointOf(pivot, middle),
} satisfies Record<string, (pivot: Point, outer: Point, middle: Point) => Point>

const MIN_MEDIAN_PX = 1e-6

/** A median through the middle of the last two anchors, and a parallel tine on each side. */
export class PitchforkDrawing extends Figure {
  protected override readonly isEndless = true

  constructor(private readonly mode: keyof typeof MEDIAN_STARTS) {
    super(mode, 3)
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const [pivot, upper, lower] = anchors
    const rays = this.raysOf(anchors)
    pen.useLineStyle()
    for (const ray of rays) pen.ray(...ray)
    // Until the third point is placed, the guide shows that the first press was taken.
    pen.use({ color: this.scene.colors.guideLine, dash: [2, 3] }).segment(upper, lower ?? pivot)
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return this.raysOf(anchors).some((ray) => probe.onRay(...ray))
  }

  private raysOf([pivot, upper, lower]: Anchors): [from: Point, through: Point][] {
    if (!lower) return []
    const middle = midpointOf(upper, lower)
    const start = MEDIAN_STARTS[this.mode](pivot, upper, middle)
    if (distance(start, middle) < MIN_MEDIAN_PX) return []
    const tines = [upper, lower].map((outer) => (this.mode === 'insidePitchfork' ? midpointOf(outer, middle) : outer))
    return [start, ...tines].map((from) => [from, shiftPoint(from, start, middle)])
  }
}
