/*
 * Draws patterns of four or five lettered pivots, with faint or dashed guides between pivots that
 * are not neighbours. The shared base takes the number of required pivots from the letters and
 * sets each letter on the outer side of its pivot. Legs, guides and letters appear as the pivots
 * are placed, while ratios, names and fills wait until the pattern is complete.
 */
import type { Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { midpointOf } from '#chart/drawings/model/geometry.ts'
import { formatDrawingPrice } from '#chart/drawings/model/labels/drawingTexts.ts'
import { PivotFigure } from './PivotFigure.ts'

const PIVOT_COLORS = ['#2196f3', '#ee6570', '#4caf50', '#ff9800', '#9c27b0']
const CYPHER_COLOR = '#00bcd4'
const GUIDE = { opacity: 0.4, dash: [4, 3] }
const LABEL_OFFSET_PX = 14
/** The legs of an ABCD count as equal within this share. */
const EQUAL_LEGS_SHARE = 0.05
/** From the highest pivot to the middle of the ratio box, which leaves room for that pivot's letter. */
const RATIO_BOX_GAP_PX = 60

abstract class HarmonicPattern extends PivotFigure {
  constructor(
    type: string,
    private readonly letters: string,
  ) {
    super(type, letters.length)
  }

  /** A letter stands above a pivot that is higher than its neighbours. */
  protected paintLetters(pen: Pen, color?: string): void {
    // The first and the last pivot have one neighbour, which then counts as both, so at least two
    // points must be there. A pivot at y 100 between neighbours at 180 and 220 lies above their
    // mean of 200, so its letter goes above it.
    const { points } = this
    points.slice(0, this.letters.length).forEach(({ y }, i) => {
      const before = points[i - 1] ?? points[i + 1]!
      const after = points[i + 1] ?? before
      const offsetPx = y < (before.y + after.y) / 2 ? -LABEL_OFFSET_PX : LABEL_OFFSET_PX
      this.labelPivot(pen, i, this.letters[i]!, offsetPx, { color: color ?? PIVOT_COLORS[i], size: 12, weight: 700 })
    })
  }
}

export class AbcdPatternDrawing extends HarmonicPattern {
  constructor() {
    super('abcdPattern', 'ABCD')
  }

  protected paint(pen: Pen): void {
    const { points, scene } = this
    // The guide look is set after the legs are stroked, so that it applies to the guides alone.
    pen.useLineStyle().polyline(points).use(GUIDE)
    for (const guide of this.guides([0, 2], [1, 3])) pen.segment(...guide)
    this.paintLetters(pen)
    if (!this.isComplete) return
    // With AB at 10, a CD of 10.4 gives 1.04 and counts as equal, and 10.6 does not. A level AB
    // gives a ratio of 0, which is never equal.
    const hasEqualLegs = Math.abs(this.legRatio(2, 0) - 1) < EQUAL_LEGS_SHARE
    const lines = [
      { text: `AB: ${formatDrawingPrice(scene, this.legSize(0))}`, color: '#2196f3' },
      { text: `CD: ${formatDrawingPrice(scene, this.legSize(2))}`, color: '#ff9800' },
      this.ratioLine('CD/AB', 2, 0, hasEqualLegs ? '#4caf50' : '#ffeb3b'),
    ]
    // The midpoint between the middles of AB and CD is the average of all four pivots, which keeps
    // the box in the midst of the pattern.
    pen.valueBox(midpointOf(midpointOf(points[0]!, points[1]!), midpointOf(points[2]!, points[3]!)), lines, {
      size: 10.5,
    })
  }
}

export class XabcdPatternDrawing extends HarmonicPattern {
  constructor() {
    super('xabcdPattern', 'XABCD')
  }

  protected paint(pen: Pen): void {
    this.paintFilledLegs(pen)
    pen.use(GUIDE)
    for (const guide of this.guides([0, 2], [1, 3], [2, 4])) pen.segment(...guide)
    this.paintLetters(pen)
    if (!this.isComplete) return
    // Legs are numbered by their starting pivot: XA is 0, AB is 1, BC is 2 and CD is 3.
    const lines = [this.ratioLine('AB/XA', 1, 0), this.ratioLine('BC/AB', 2, 1), this.ratioLine('CD/BC', 3, 2)]
    pen.valueBox(this.above(RATIO_BOX_GAP_PX), lines, { size: 10.5 })
  }

  protected override isHit(probe: Probe): boolean {
    return super.isHit(probe) || this.guides([0, 2], [1, 3]).some((guide) => probe.onSegment(...guide))
  }
}

export class CypherPatternDrawing extends HarmonicPattern {
  constructor() {
    super('cypherPattern', 'XABCD')
  }

  protected paint(pen: Pen, [first]: Anchors): void {
    const color = CYPHER_COLOR
    // The user's fill colour only decides whether there is a fill, which itself has the pattern's
    // fixed colour.
    if (this.isComplete && this.style.fillColor) pen.fill(this.points, { color, opacity: 0.1 })
    pen.useLineStyle().polyline(this.points).use({ color, dash: GUIDE.dash })
    // Both guides start at X, and run to B and to D.
    for (const guide of this.guides([0, 2], [0, 4])) pen.segment(...guide)
    this.paintLetters(pen, color)
    if (this.isComplete)
      pen.renderLabelWithBg('Cypher', { x: first.x + 14, y: first.y + 5 }, { color, align: 'left', baseline: 'top' })
  }
}
