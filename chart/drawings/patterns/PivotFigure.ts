import { Figure } from '#chart/drawings/figure/Figure.ts'
import type { Pen, LabelLook } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { formatDecimal } from '#chart/drawings/model/labels/drawingTexts.ts'
import type { Point } from '#packages/core/math/Point.ts'

const FALLBACK_FILL_OPACITY = 0.1
const RATIO_DECIMALS = 3

/** A polyline through the pivots in the order of the clicks. Nothing checks whether they form a valid pattern. */
export abstract class PivotFigure extends Figure {
  protected isHit(probe: Probe): boolean {
    return probe.onPolyline(this.points)
  }

  protected get isComplete(): boolean {
    return this.points.length >= this.requiredPoints
  }

  /** Strokes the legs, over the user's fill once all pivots are there. */
  protected paintFilledLegs(pen: Pen): void {
    const { fillColor: color, fillOpacity: opacity = FALLBACK_FILL_OPACITY } = this.style
    if (this.isComplete && color) pen.fill(this.points, { color, opacity })
    pen.useLineStyle().polyline(this.points)
  }

  /** The lines between pairs of pivots, as far as both are placed. */
  protected guides(...pairs: [number, number][]): [Point, Point][] {
    return pairs.flatMap(([from, to]) => (this.points[to] ? [[this.points[from]!, this.points[to]]] : []))
  }

  protected labelPivot(pen: Pen, index: number, text: string, offsetPx: number, look: LabelLook): void {
    const { x, y } = this.points[index]!
    pen.renderLabelWithBg(text, { x, y: y + offsetPx }, { ...look, baseline: offsetPx < 0 ? 'bottom' : 'top' })
  }

  /** The price distance from a pivot to the next. */
  protected legSize(from: number): number {
    return Math.abs(this.points[from + 1]!.price - this.points[from]!.price)
  }

  /** One leg over another, each named by the pivot where it starts. It is 0 over a level leg. */
  protected legRatio(leg: number, baseLeg: number): number {
    return this.legSize(baseLeg) === 0 ? 0 : this.legSize(leg) / this.legSize(baseLeg)
  }

  protected ratioLine(name: string, leg: number, baseLeg: number, color = this.scene.colors.text) {
    return { text: `${name}: ${formatDecimal(this.legRatio(leg, baseLeg), RATIO_DECIMALS)}`, color }
  }

  /** A place midway between the first and the last pivot, above the highest. */
  protected above(gapPx: number): Point {
    const { points } = this
    return { x: (points[0]!.x + points.at(-1)!.x) / 2, y: Math.min(...points.map(({ y }) => y)) - gapPx }
  }
}
