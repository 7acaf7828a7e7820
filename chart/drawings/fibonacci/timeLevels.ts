// The Fibonacci tools whose levels are points in time.
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import type { Anchors } from '#chart/drawings/figure/Figure.ts'
import { LEGEND_ROW_PX, type Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { boundsBetween, pointAlong, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import { formatShare } from '#chart/drawings/model/labels/drawingTexts.ts'
import { distance } from '#packages/core/math/Point.ts'
import { FibonacciDrawing, type ShownLevel } from './FibonacciDrawing.ts'
import { upgradeTrendTimeLevels } from './levels.ts'

const DOT_RADIUS_PX = 3
const ZONE_LABEL_INSET_PX = 5

/** Zone 0 lies on the second anchor, and zone 1 as far beyond it as the anchors are apart. */
export class FibTimeZoneDrawing extends FibonacciDrawing {
  override readonly crossesPanels = true
  protected override readonly isEndless = true

  constructor() {
    super('fibTimeZone')
  }

  /**
   * While this holds, `levelXs` returns nothing, so zones are neither painted nor hit.
   */
  get awaitingSecondPoint(): boolean {
    return this.isDrawing && this.getConfirmedPointCount() < 2
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const { plot } = this.scene
    const zones = this.levelXs(anchors)
    for (const { x, color } of zones) pen.useLineStyle(color).vertical(x)
    this.paintConnector(pen, anchors[0], anchors[1])
    for (const { x, value, color } of zones) {
      const at = { x: x + 8, y: plot.y + LEGEND_ROW_PX + ZONE_LABEL_INSET_PX }
      // Zones show the plain ratio, not a share as in the other tools here.
      pen.renderLabelWithBg(withRealMinus(String(value)), at, { color, align: 'left', baseline: 'top' })
    }
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return probe.onSegment(anchors[0], anchors[1]) || this.levelXs(anchors).some(({ x }) => probe.atX(x))
  }

  /**
   * Zones run on in the direction from the first anchor to the second, so they go left when the
   * second is on the left. With anchors at x 100 and 150, zone 0 lies at 150, zone 1 at 200 and
   * zone 2 at 250. Anchors with the same x give no spacing, and every zone would fall on one line.
   */
  private levelXs([a, b]: Anchors): (ShownLevel & { x: number })[] {
    if (this.awaitingSecondPoint || a.x === b.x) return []
    // Sorting in place is harmless to the stored levels, since `visibleLevels` returns a new array
    // and the user's order remains.
    return this.visibleLevels()
      .sort((one, other) => one.value - other.value)
      .map((level) => ({ ...level, x: b.x + (b.x - a.x) * level.value }))
  }
}

/** A grid whose lines cross at the levels' shares of the way between the anchors. */
export class FibTrendTimeDrawing extends FibonacciDrawing {
  constructor() {
    super('fibTrendTime')
  }

  /**
   * The span includes at least 0 to 1, so the grid covers both anchors whatever levels are
   * visible. Levels of -0.5 and 1.618 widen it to exactly those two.
   */
  get gridSpan(): { min: number; max: number } {
    return { min: Math.min(0, ...this.visibleLevels().map(({ value }) => value)), max: this.outermostRatio() }
  }

  /** The mark tells a list from which the user has taken the later levels from one that never had them. */
  override serializeExtra(): Record<string, unknown> {
    return { ...super.serializeExtra(), offersLaterLevels: true }
  }

  override deserializeExtra(data: Record<string, unknown>): void {
    super.deserializeExtra(data)
    // Runs after the inherited method, because the upgrade has to see the loaded list. Data
    // without a list leaves the nine factory levels, which the upgrade returns unchanged.
    if (data['offersLaterLevels'] !== true) this.fibLevels = upgradeTrendTimeLevels(this.fibLevels)
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    // The lines run across the whole grid box, so that those of different levels cross.
    const { minX, maxX, minY, maxY } = this.boundsOf(anchors)
    // Here level 0 lies on the first anchor and level 1 on the second, unlike in the time zones.
    const marks = this.visibleLevels().map((level) => ({
      ...level,
      ...pointAlong(anchors[0], anchors[1], level.value),
    }))
    for (const { x, y, color } of marks)
      pen.useLineStyle(color).vertical(x, minY, maxY).horizontal(y, minX, maxX).disc({ x, y }, DOT_RADIUS_PX, { color })
    for (const { x, y, value, color } of marks)
      pen.renderLabelWithBg(
        formatShare(value),
        { x: x + 9, y: y - 4 },
        { color, size: 10, align: 'left', baseline: 'bottom' },
      )
  }

  protected isHit(probe: Probe, [a, b]: Anchors): boolean {
    // The grid lines themselves do not respond. A hit needs the segment between the anchors or a
    // dot, and a dot counts within twice the probe's reach.
    const isNearDot = ({ value }: ShownLevel) => distance(probe, pointAlong(a, b, value)) <= 2 * probe.reach
    return probe.onSegment(a, b) || this.visibleLevels().some(isNearDot)
  }

  /**
   * Also gives `paint` the ends of its lines. With anchors at (0, 0) and (100, 50) and a span of 0
   * to 1.618, the box is 161.8 px wide and 80.9 px high.
   */
  protected override boundsOf([a, b]: Anchors): DrawingBounds {
    const { min, max } = this.gridSpan
    return boundsBetween(pointAlong(a, b, min), pointAlong(a, b, max))
  }
}
