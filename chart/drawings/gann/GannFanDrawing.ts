/*
 * Draws nine coloured lines that fan out from the first anchor, with faint wedges between
 * neighbours and a ratio at each end. Painting, hit test and bounds all take the line ends from
 * one function, so they agree on where the fan lies. The ends keep the order of the table of
 * lines, which lets an index find the colour and ratio.
 */
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { boundsOfPoints, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'

/** Each line ends at these multiples of the way from the first anchor to the second. */
const FAN_LINES = [
  { across: 1, up: 8, color: '#e91e63' },
  { across: 1, up: 4, color: '#ff5722' },
  { across: 1, up: 3, color: '#ff9800' },
  { across: 1, up: 2, color: '#ffc107' },
  { across: 1, up: 1, color: '#4caf50' },
  { across: 2, up: 1, color: '#00bcd4' },
  { across: 3, up: 1, color: '#2196f3' },
  { across: 4, up: 1, color: '#3f51b5' },
  { across: 8, up: 1, color: '#9c27b0' },
]
const FILL_OPACITY = 0.06

export class GannFanDrawing extends Figure {
  constructor() {
    super('gannFan')
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const [origin] = anchors
    const { lineWidth } = this.style
    const ends = endsOf(anchors)
    ends.forEach((end, i) => {
      const { across, up, color } = FAN_LINES[i]!
      // The last line has no neighbour to share a wedge with.
      if (ends[i + 1]) pen.fill([origin, end, ends[i + 1]!], { color, opacity: FILL_OPACITY })
      pen.use(across === up ? { color, width: lineWidth + 0.5 } : { color, width: lineWidth, dash: [4, 3] })
      pen.segment(origin, end)
    })
    // Labels wait until all wedges and lines are down, so none is painted over.
    ends.forEach(({ x, y }, i) => {
      const { across, up, color } = FAN_LINES[i]!
      pen.renderLabelWithBg(
        `${across}x${up}`,
        { x: x + 9, y: y - 4 },
        { color, size: 10.5, align: 'left', baseline: 'bottom' },
      )
    })
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return endsOf(anchors).some((end) => probe.onSegment(anchors[0], end))
  }

  protected override boundsOf(anchors: Anchors): DrawingBounds | null {
    return boundsOfPoints([anchors[0], ...endsOf(anchors)])
  }
}

/**
 * With anchors at (100, 300) and (150, 280), the 2x1 line ends at (200, 280). Anchors in one place
 * give no lines, so nothing is painted or hit.
 */
function endsOf([a, b]: Anchors): Point[] {
  if (distance(a, b) === 0) return []
  return FAN_LINES.map(({ across, up }) => ({ x: a.x + (b.x - a.x) * across, y: a.y + (b.y - a.y) * up }))
}
