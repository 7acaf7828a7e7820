// The Fibonacci tools whose levels are sloping lines. They are laid out in pixels, and so stay straight on every scale.
import type { Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen, LabelLook } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import {
  angleOf,
  boundsOfPoints,
  midpointOf,
  pointAlong,
  pointAround,
  type DrawingBounds,
} from '#chart/drawings/model/geometry.ts'
import { formatShare } from '#chart/drawings/model/labels/drawingTexts.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'
import { FibonacciDrawing } from './FibonacciDrawing.ts'
import { NEUTRAL_LEVEL_COLOR } from './levels.ts'

/** Where the third point is shown until it is placed, in CSS px. */
const PREVIEW_OFFSET_PX = 100
const OPACITY = { channel: 0.06, fan: 0.03, wedge: 0.08 }
/** How far along its ray a label stands, as a share of the way to the anchors. */
const LABEL_SHARE = { speedFan: 0.3, pitchfan: 0.4 }
/** The angle by which the wedge opens to each side at level 1. */
const WEDGE_OPENING = Math.PI / 6

/**
 * Every level repeats the line through the first two anchors, shifted vertically by its share of
 * the height between the first and the third. The third anchor's horizontal position does not
 * affect the lines.
 */
export class FibChannelDrawing extends FibonacciDrawing {
  protected override readonly isEndless = true

  constructor() {
    super('fibChannel', 3)
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const [a, b, c] = anchors
    // Two anchors on one spot give the lines no direction, and the division below would be by
    // zero.
    if (distance(a, b) === 0) return
    const lines = this.linesOf(anchors)
    // `pointAlong` takes a share of the way between two points, so the reach in pixels is divided
    // by the anchors' distance. A reach of 2000 px with anchors 100 px apart gives 20, and the
    // ends lie at shares -20 and 20. One value fits all lines, as they are equally long.
    const reach = pen.reachFrom(...lines.map(({ from }) => from)) / distance(a, b)
    const ends = lines.map(({ from, to }) => [pointAlong(from, to, -reach), pointAlong(from, to, reach)])
    // The band between a line and the next takes the colour of the first of the two, and the last
    // line has no band. The next line's ends are reversed so that the outline runs around the band
    // instead of crossing itself. `toReversed` returns a copy, which keeps those ends in order for
    // the following step.
    lines.forEach(({ from, to, color }, i) => {
      const next = ends[i + 1]
      if (next) pen.fill([...ends[i]!, ...next.toReversed()], { color, opacity: OPACITY.channel })
      pen.useLineStyle(color).line(from, to)
    })
    if (c) this.paintConnector(pen, a, c)
    for (const { from, value, color } of lines) labelRay(pen, formatShare(value), from, { color })
  }

  /**
   * Until the third point exists the lines are a preview, and a preview cannot be hit.
   */
  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return !!anchors[2] && this.linesOf(anchors).some(({ from, to }) => probe.onLine(from, to))
  }

  /**
   * The height keeps its sign, so the levels go up when the third anchor is above the first. With
   * the first anchor at y 200 and the third at y 260, level 0.5 lies 30 px below the base line.
   */
  private linesOf([a, b, c]: Anchors) {
    const heightPx = c ? c.y - a.y : PREVIEW_OFFSET_PX
    return this.visibleLevels().map(({ value, color }) => {
      const offsetPx = heightPx * value
      return { value, color, from: { x: a.x, y: a.y + offsetPx }, to: { x: b.x, y: b.y + offsetPx } }
    })
  }
}

export class FibSpeedFanDrawing extends FibonacciDrawing {
  protected override readonly isEndless = true

  constructor() {
    super('fibSpeedFan')
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const [origin, corner] = anchors
    // Without a horizontal distance the reach below would be divided by zero.
    if (origin.x === corner.x) return
    const rays = this.raysOf(anchors)
    // The points that the rays pass through share the corner's x, so none is nearer to the origin
    // than this horizontal distance. Dividing by it makes even the shortest ray long enough.
    const reach = pen.reachFrom(origin) / Math.abs(corner.x - origin.x)
    // The extra first entry lies level with the origin. It shifts the list by one, so `ends[i]`
    // belongs to the ray before and `ends[i + 1]` to the ray itself, and the first level is filled
    // from the horizontal.
    const ends = [{ x: corner.x, y: origin.y }, ...rays.map(({ through }) => through)].map((through) =>
      pointAlong(origin, through, reach),
    )
    rays.forEach(({ through, color }, i) => {
      // The closing ray is recognised by identity, as `raysOf` hands on the second anchor itself.
      // A level of 1 has a point object of its own and is still filled.
      if (through !== corner) pen.fill([origin, ends[i]!, ends[i + 1]!], { color, opacity: OPACITY.fan })
      pen.useLineStyle(color).ray(origin, through)
    })
    for (const { through, text, color } of rays)
      labelRay(pen, text, pointAlong(origin, through, LABEL_SHARE.speedFan), { color })
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return this.raysOf(anchors).some(({ through }) => probe.onRay(anchors[0], through))
  }

  /** The levels' rays, and last the one through the second anchor. */
  private raysOf([origin, corner]: Anchors): { through: Point; text: string; color: string }[] {
    // With the origin at (0, 0) and the corner at (200, 100), level 0.5 passes through (200, 50).
    const rays = this.visibleLevels().map(({ value, color }) => ({
      through: { x: corner.x, y: pointAlong(origin, corner, value).y },
      text: formatShare(value),
      color,
    }))
    return [...rays, { through: corner, text: '100%', color: NEUTRAL_LEVEL_COLOR }]
  }
}

/** Rays from the first anchor through shares of the segment between the other two. */
export class PitchfanDrawing extends FibonacciDrawing {
  protected override readonly isEndless = true

  constructor() {
    super('pitchfan', 3)
  }

  protected paint(pen: Pen, [origin, from, third]: Anchors): void {
    // Before the third point is placed, a level segment to the right of the second one takes its
    // place.
    const to = third ?? { x: from.x + PREVIEW_OFFSET_PX, y: from.y }
    const rays = this.visibleLevels().map((level) => ({ ...level, through: pointAlong(from, to, level.value) }))
    // The middle ray is painted in the figure's own line style whatever levels are visible, which
    // is why the hit test adds the share 0.5.
    pen.useLineStyle().ray(origin, midpointOf(from, to))
    for (const { through, color } of rays) pen.use({ color, dash: [4, 4] }).ray(origin, through)
    this.paintConnector(pen, from, to, [2, 2])
    for (const { through, value, color } of rays)
      labelRay(pen, formatShare(value, 0), pointAlong(origin, through, LABEL_SHARE.pitchfan), { color, size: 10 })
  }

  protected isHit(probe: Probe, [origin, from, to]: Anchors): boolean {
    const shares = [0.5, ...this.visibleLevels().map(({ value }) => value)]
    return !!to && shares.some((share) => probe.onRay(origin, pointAlong(from, to, share)))
  }
}

/** Each level is a wedge around the line between the anchors, and grows longer and wider with its ratio. */
export class FibWedgeDrawing extends FibonacciDrawing {
  constructor() {
    super('fibWedge')
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const wedges = this.wedgesOf(anchors)
    for (const { corners, color } of wedges)
      pen.fill(corners, { color, opacity: OPACITY.wedge }).useLineStyle(color).polyline(corners)
    // The label sits on the line between the anchors, at the same distance from the tip as the
    // ends of its wedge.
    for (const { value, color } of wedges)
      pen.renderLabelWithBg(formatShare(value), pointAlong(anchors[0], anchors[1], value), { color, size: 10 })
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return (
      probe.onSegment(anchors[0], anchors[1]) || this.wedgesOf(anchors).some(({ corners }) => probe.onPolyline(corners))
    )
  }

  /**
   * The anchors are included because the wedges may all be shorter than the line between them, or
   * none may be visible.
   */
  protected override boundsOf(anchors: Anchors): DrawingBounds | null {
    return boundsOfPoints([...this.points, ...this.wedgesOf(anchors).flatMap(({ corners }) => corners)])
  }

  private wedgesOf([tip, end]: Anchors) {
    return this.visibleLevels().map(({ value, color }) => {
      // The ratio scales both the length and the angle. With anchors 100 px apart, level 1 has
      // edges of 100 px that open 30° to each side, and level 0.5 has edges of 50 px that open
      // 15°.
      const edge = (side: number) =>
        pointAround(tip, distance(tip, end) * value, angleOf(tip, end) + side * WEDGE_OPENING * value)
      // The tip stands between the two edge points, so the polyline follows both sides of the
      // wedge through it.
      return { value, color, corners: [edge(-1), tip, edge(1)] }
    })
  }
}

/**
 * Puts the label up and to the right of the point. Alignment and baseline come after the caller's
 * look and so override it, because the offsets depend on them.
 */
function labelRay(pen: Pen, text: string, { x, y }: Point, look: LabelLook): void {
  pen.renderLabelWithBg(text, { x: x + 9, y: y - 4 }, { ...look, align: 'left', baseline: 'bottom' })
}
