import { Figure } from '#chart/drawings/figure/Figure.ts'
import type { Pen, Stroke } from '#chart/drawings/figure/Pen.ts'
import { Probe } from '#chart/drawings/figure/Probe.ts'
import { readDrawingPoints } from '#chart/drawings/model/drawingRecords.ts'
import type { Shift } from '#chart/drawings/model/DrawingScene.ts'
import { boundsOfPoints, growBounds, type DrawingBounds, type DrawingPoint } from '#chart/drawings/model/geometry.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'

/** No hand draws more. A longer stored stroke is thinned to this, so that it cannot stall a frame. */
const MAX_PAINTED_POINTS = 5000
const HIGHLIGHTER = { width: 16, opacity: 0.3 }

/**
 * A stroke from press to release. Its anchors are its two ends. Unlike anchors elsewhere, its points lie between the
 * bars, or a circle drawn by hand would turn into steps: a time stands for the same share of the way to the next bar.
 */
abstract class FreehandDrawing extends Figure {
  override pathPoints: DrawingPoint[] = []
  override readonly completesOn = 'release'
  override readonly magnetProfile = { minMode: 'off', isFreehand: true } as const

  /** The points that are projected, painted and hit, each with its position in bars. Null after a change. */
  private painted: { points: DrawingPoint[]; positions: number[]; slotsVersion: number } | null = null

  protected abstract get stroke(): Stroke & { width: number }

  override startDrawing(point: DrawingPoint): void {
    super.startDrawing(point)
    this.setPath([this.betweenBars(point)])
  }

  override updateLastPoint(point: DrawingPoint): void {
    this.setPath([...this.pathPoints, this.betweenBars(point)])
  }

  override moveAnchor(index: number, point: DrawingPoint): void {
    this.setPath(this.pathPoints.with(index === 0 ? 0 : -1, this.betweenBars(point)))
  }

  override moveBy(dx: number, dy: number, mapTime: Shift, mapPrice: Shift): void {
    const { viewport } = this.scene
    const first = this.pathPoints[0]
    if (!viewport || !first) return
    const barTime = viewport.indexToTime(viewport.timeToIndex(first.time))
    const bars = this.scene.barsBetween(barTime, mapTime(barTime))
    const shift = (time: number) => (bars === 0 ? time : timeAt(viewport, positionOf(viewport, time) + bars))
    this.setPath(
      this.pathPoints.map(({ time, price, x, y }) => ({
        time: shift(time),
        price: mapPrice(price),
        x: x + dx,
        y: y + dy,
      })),
    )
  }

  override project(): void {
    const { viewport, slotsVersion } = this.scene
    if (!viewport) return
    if (this.painted?.slotsVersion !== slotsVersion) {
      const points = thin(this.pathPoints)
      this.painted = { points, positions: points.map(({ time }) => positionOf(viewport, time)), slotsVersion }
    }
    const { points, positions } = this.painted
    for (let i = 0; i < points.length; i++) {
      points[i]!.x = viewport.indexToX(positions[i]!)
      points[i]!.y = viewport.priceToY(points[i]!.price)
    }
  }

  override getVisualBounds(): DrawingBounds | null {
    const bounds = boundsOfPoints(this.painted?.points ?? this.pathPoints)
    return bounds && growBounds(bounds, this.stroke.width / 2)
  }

  override serializeExtra(): Record<string, unknown> {
    return { pathPoints: this.pathPoints.map(({ time, price }) => ({ time, price })) }
  }

  override deserializeExtra({ pathPoints }: Record<string, unknown>): void {
    const stored = readDrawingPoints(pathPoints)
    this.setPath(stored.length >= 2 ? stored : this.points)
  }

  protected paint(pen: Pen): void {
    pen.use(this.stroke).polyline(this.painted?.points ?? [])
  }

  protected isHit({ x, y, reach }: Probe): boolean {
    return new Probe(x, y, Math.max(reach, this.stroke.width / 2)).onPolyline(this.painted?.points ?? [])
  }

  private setPath(path: DrawingPoint[]): void {
    this.pathPoints = path
    this.points = path.length > 1 ? [path[0]!, path.at(-1)!] : [...path]
    this.painted = null
  }

  /** The pointer brings the time of its bar, and its x tells the rest. A time that was typed has no such x. */
  private betweenBars(point: DrawingPoint): DrawingPoint {
    const { viewport } = this.scene
    const bar = viewport?.xToIndex(point.x) ?? NaN
    if (viewport?.indexToTime(bar) !== point.time) return point
    const barX = viewport.indexToX(bar)
    return { ...point, time: timeAt(viewport, bar + (point.x - barX) / (viewport.indexToX(bar + 1) - barX)) }
  }
}

export class BrushDrawing extends FreehandDrawing {
  constructor() {
    super('brush')
  }

  protected get stroke() {
    return { width: this.style.lineWidth + 1 }
  }
}

export class HighlighterDrawing extends FreehandDrawing {
  constructor() {
    super('highlighter')
  }

  protected get stroke() {
    return HIGHLIGHTER
  }
}

/** Drops points from a long stroke. Both ends are always kept. */
function thin(points: DrawingPoint[]): DrawingPoint[] {
  const { length } = points
  const stride = Math.max(length > 500 ? 3 : length > 200 ? 2 : 1, Math.ceil(length / MAX_PAINTED_POINTS))
  return points.filter((_, i) => i % stride === 0 || i === length - 1)
}

function timeAt(viewport: ReadonlyViewport, position: number): number {
  const bar = Math.floor(position)
  const barTime = viewport.indexToTime(bar)
  return Math.round(barTime + (position - bar) * (viewport.indexToTime(bar + 1) - barTime))
}

function positionOf(viewport: ReadonlyViewport, time: number): number {
  const slot = viewport.timeToIndex(time)
  // A time in a gap counts to the next slot.
  const bar = viewport.indexToTime(slot) > time ? slot - 1 : slot
  const barTime = viewport.indexToTime(bar)
  return bar + ((time - barTime) / (viewport.indexToTime(bar + 1) - barTime) || 0)
}
