import { boundsBetween, boundsOfPoints, type DrawingBounds, type DrawingPoint } from '#chart/drawings/model/geometry.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { Figure, type Anchors } from './Figure.ts'
import type { Probe } from './Probe.ts'

/** The handles count on from the two anchors, which are no handles themselves. */
const FIRST_HANDLE = 2

/** For each handle, which anchor's time and which anchor's price it has. A half stands for the middle between both. */
type Grip = readonly [timeOf: number, priceOf: number]

/**
 * An upright box between two anchors, pulled by its corners or the middles of its edges. A handle changes
 * only the time and the price that it stands on. So the first anchor keeps its side, and a rise stays a rise.
 */
export abstract class BoxFigure extends Figure {
  protected abstract readonly handles: 'anchors' | 'corners' | 'cornersAndEdges'
  /** Fixed at the first move of a drag, since the box may turn over under the pointer. */
  private heldGrip: Grip | undefined

  override getControlPoints(): DrawingPoint[] {
    const [a, b] = this.points
    if (!a || !b) return this.points
    const mix = (from: number, to: number, share: number) => from * (1 - share) + to * share
    return this.grips().map(([timeOf, priceOf]) => ({
      time: mix(a.time, b.time, timeOf),
      x: mix(a.x, b.x, timeOf),
      price: mix(a.price, b.price, priceOf),
      y: mix(a.y, b.y, priceOf),
    }))
  }

  override hitTestControlPoint(x: number, y: number, tolerance?: number): number {
    const index = super.hitTestControlPoint(x, y, tolerance)
    return index < 0 ? -1 : FIRST_HANDLE + index
  }

  override resolveHitControlPoint(index: number): DrawingPoint | null {
    return (index < FIRST_HANDLE ? this.points[index] : this.getControlPoints()[index - FIRST_HANDLE]) ?? null
  }

  override moveControlPoint(index: number, _dx: number, _dy: number, { time, price }: DrawingPoint): void {
    this.heldGrip ??= this.grips()[index - FIRST_HANDLE]
    const [timeOf, priceOf] = this.heldGrip ?? []
    this.points = this.points.map((anchor, i) => ({
      ...anchor,
      ...(i === timeOf && { time }),
      ...(i === priceOf && { price }),
    }))
  }

  override finishControlPointDrag(): void {
    this.heldGrip = undefined
  }

  override getVisualBounds(): DrawingBounds | null {
    return boundsOfPoints(this.points)
  }

  override renderSelectionHighlight(ctx: Surface): void {
    const [a, b] = this.points
    if (a && b) ctx.strokeRect(a.x, a.y, b.x - a.x, b.y - a.y)
  }

  protected isHit(probe: Probe, [a, b]: Anchors): boolean {
    return probe.inBox(boundsBetween(a, b))
  }

  /** The corners clockwise from the top left, then the edges clockwise from the top. */
  private grips(): Grip[] {
    const [a, b] = this.points
    if (!a || !b) return []
    if (this.handles === 'anchors') return this.points.map((_, i) => [i, i])
    const [left, right] = a.x <= b.x ? [0, 1] : [1, 0]
    const [top, bottom] = a.y <= b.y ? [0, 1] : [1, 0]
    // oxfmt-ignore
    const grips: Grip[] = [[left, top], [right, top], [right, bottom], [left, bottom], [0.5, top], [right, 0.5], [0.5, bottom], [left, 0.5]]
    return this.handles === 'corners' ? grips.slice(0, 4) : grips
  }
}
