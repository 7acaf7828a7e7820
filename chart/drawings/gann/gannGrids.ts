// The Gann tools that divide a box into fixed shares of its width and height.
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { boundsBetween, cornersOf, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import { formatShare } from '#chart/drawings/model/labels/drawingTexts.ts'
import type { Point } from '#packages/core/math/Point.ts'

const BOX_SHARES = [0, 0.25, 0.5, 0.75, 1]
const SQUARE_LEVELS = [
  { share: 0.25, color: '#ff9800' },
  { share: 0.333, color: '#ffc107' },
  { share: 0.5, color: '#4caf50' },
  { share: 0.667, color: '#2196f3' },
  { share: 0.75, color: '#9c27b0' },
]
const CENTRE_CROSS_COLOR = '#4caf50'
const GRID_DASH = [4, 3]

/**
 * Paints the frame, the diagonals and the grid of a box, and tests the pointer against the same
 * lines. A subclass supplies the levels, the grid and the labels, and may override how the box
 * follows from the anchors. A null box means that there is nothing to paint or hit.
 */
abstract class GannGrid extends Figure {
  /** The levels of the grid lines that can be hit, including the edges. */
  protected abstract readonly gridLevels: readonly number[]

  protected abstract paintGrid(pen: Pen, box: DrawingBounds): void

  protected abstract paintLabels(pen: Pen, box: DrawingBounds): void

  protected boxOf([a, b]: Anchors): DrawingBounds | null {
    return boundsBetween(a, b)
  }

  /**
   * Half the chosen width, but at least 0.5 px: 3 gives 1.5, and 0.5 stays 0.5.
   */
  protected get thinWidth(): number {
    return Math.max(0.5, this.style.lineWidth / 2)
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const box = this.boxOf(anchors)
    if (!box) return
    const [topLeft, topRight, bottomRight, bottomLeft] = cornersOf(box)
    // The fill goes first so that it covers no line. The frame takes the user's line style, while
    // the diagonals after it are solid.
    pen.fillBox(box, pen.ownFill()).useLineStyle().box(box)
    pen.use({ width: this.style.lineWidth }).segment(topLeft, bottomRight).segment(bottomLeft, topRight)
    this.paintGrid(pen, box)
    this.paintLabels(pen, box)
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    const box = this.boxOf(anchors)
    // The grid tests below look at one coordinate only, as if the lines had no ends. This check
    // confines them to the box and its reach.
    if (!box || !probe.inBox(box)) return false
    const [topLeft, topRight, bottomRight, bottomLeft] = cornersOf(box)
    // One share gives both an upright and a level line, so a single point holds the x of one and
    // the y of the other. Shares 0 and 1 are the edges.
    const crossings = this.gridLevels.map((share) => crossingAt(box, share))
    return (
      probe.onSegment(topLeft, bottomRight) ||
      probe.onSegment(bottomLeft, topRight) ||
      crossings.some(({ x, y }) => probe.atX(x) || probe.atY(y))
    )
  }
}

export class GannBoxDrawing extends GannGrid {
  protected readonly gridLevels = BOX_SHARES

  constructor() {
    super('gannBox')
  }

  protected paintGrid(pen: Pen, box: DrawingBounds): void {
    pen.use({ width: this.thinWidth, dash: GRID_DASH })
    // The first and last shares are the edges, which the frame has already drawn.
    for (const share of BOX_SHARES.slice(1, -1)) strokeCross(pen, box, share)
  }

  protected paintLabels(pen: Pen, box: DrawingBounds): void {
    for (const share of BOX_SHARES)
      pen.renderLabelWithBg(
        formatShare(share, 0),
        { x: crossingAt(box, share).x, y: box.maxY + 8 },
        { baseline: 'top' },
      )
  }
}

export class GannSquareDrawing extends GannGrid {
  /**
   * The coloured levels leave out the edges, so 0 and 1 are added for the hit test.
   */
  protected readonly gridLevels = [0, ...SQUARE_LEVELS.map(({ share }) => share), 1]

  constructor(type = 'gannSquare') {
    super(type)
  }

  protected paintGrid(pen: Pen, box: DrawingBounds): void {
    for (const { share, color } of SQUARE_LEVELS)
      strokeCross(pen.use({ color, width: this.thinWidth, dash: GRID_DASH }), box, share)
    // Goes over the dashed lines at 0.5 with a solid cross in the full line width.
    strokeCross(pen.use({ color: CENTRE_CROSS_COLOR, width: this.style.lineWidth }), box, 0.5)
  }

  protected paintLabels(pen: Pen, box: DrawingBounds): void {
    for (const { share, color } of SQUARE_LEVELS) {
      const { x, y } = crossingAt(box, share)
      pen.renderLabelWithBg(formatShare(share), { x, y: box.maxY + 5 }, { color, size: 10.5, baseline: 'top' })
      // Shares down the side count from the top edge, whichever way the box was drawn.
      pen.renderLabelWithBg(formatShare(share), { x: box.minX - 7, y }, { color, size: 10.5, align: 'right' })
    }
  }
}

/** A square on the screen, which grows from the first anchor towards the second. */
export class GannSquareFixedDrawing extends GannSquareDrawing {
  constructor() {
    super('gannSquareFixed')
  }

  /**
   * The shorter distance sets the side, and the signs keep the direction. From (100, 100) to (160,
   * 60) the side is 40 and the far corner (140, 60). Anchors that are level or upright to each
   * other give no square.
   */
  protected override boxOf([a, b]: Anchors): DrawingBounds | null {
    const size = Math.min(Math.abs(b.x - a.x), Math.abs(b.y - a.y))
    const corner = { x: a.x + Math.sign(b.x - a.x) * size, y: a.y + Math.sign(b.y - a.y) * size }
    return size > 0 ? boundsBetween(a, corner) : null
  }

  protected override paintGrid(pen: Pen, box: DrawingBounds): void {
    super.paintGrid(pen, box)
    // Half the width serves as the radius because the box is square, so the circle touches all
    // four edges.
    pen.use({ opacity: 0.4, width: this.thinWidth, dash: [3, 3] }).arc(crossingAt(box, 0.5), (box.maxX - box.minX) / 2)
  }
}

/**
 * In a box from (100, 50) to (300, 150), a share of 0.25 gives (150, 75).
 */
function crossingAt({ minX, maxX, minY, maxY }: DrawingBounds, share: number): Point {
  return { x: minX + (maxX - minX) * share, y: minY + (maxY - minY) * share }
}

/**
 * Uses whatever stroke the pen holds, so the caller has to set it first.
 */
function strokeCross(pen: Pen, box: DrawingBounds, share: number): void {
  const { x, y } = crossingAt(box, share)
  pen.vertical(x, box.minY, box.maxY).horizontal(y, box.minX, box.maxX)
}
