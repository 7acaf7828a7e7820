import { DrawingObject, HIT_TOLERANCE_PX } from '#chart/drawings/model/DrawingObject.ts'
import { UNBOUNDED_DRAWING_BOUNDS, type DrawingBounds, type DrawingPoint } from '#chart/drawings/model/geometry.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { Pen } from './Pen.ts'
import { Probe } from './Probe.ts'

/** The anchors placed so far, with the one that follows the pointer. A one-anchor tool gets its anchor twice. */
export type Anchors = readonly [DrawingPoint, DrawingPoint, ...(DrawingPoint | undefined)[]]

/**
 * A drawing that is a shape between its anchors. It is asked to paint, to be hit and for its bounds only once it has a
 * shape: two anchors or all that it needs, each with a place on the scale. Its handles are painted for it.
 */
export abstract class Figure extends DrawingObject {
  /** True for a figure whose lines extend to the edges of the plot. */
  protected readonly isEndless: boolean = false

  protected abstract paint(pen: Pen, anchors: Anchors): void

  protected abstract isHit(probe: Probe, anchors: Anchors): boolean

  /** Implement this for a shape that reaches beyond its handles. */
  protected boundsOf?(anchors: Anchors): DrawingBounds | null

  render(ctx: Surface): void {
    const { anchors } = this
    if (anchors) this.paint(new Pen(ctx, this), anchors)
    if (this.selected) this.renderControlPoints(ctx, this.getControlPoints())
  }

  hitTest(x: number, y: number, tolerance = HIT_TOLERANCE_PX): boolean {
    const { anchors } = this
    return !!anchors && this.isHit(new Probe(x, y, tolerance), anchors)
  }

  override getSpatialBounds(): DrawingBounds | null {
    if (this.isEndless) return UNBOUNDED_DRAWING_BOUNDS
    const { anchors } = this
    return (anchors && this.boundsOf?.(anchors)) ?? this.getVisualBounds()
  }

  protected get anchors(): Anchors | null {
    const { points } = this
    if (points.length === 0 || !points.every(hasPlace)) return null
    if (points.length > 1) return points as unknown as Anchors
    return this.requiredPoints === 1 ? [points[0]!, points[0]!] : null
  }
}

function hasPlace({ x, y }: DrawingPoint): boolean {
  return Number.isFinite(x + y)
}
