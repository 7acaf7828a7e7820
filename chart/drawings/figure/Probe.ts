/*
 * Answers whether the pointer, widened by a reach, touches a given shape. A figure's hit test
 * makes a probe for the call and hands it to the figure's own test, which combines these
 * questions. Strokes are judged by their distance from the pointer, and polylines and outlines are
 * taken apart into segments.
 */
import {
  pointToInfiniteLineDistance,
  pointToLineDistance,
  pointToRayDistance,
  type DrawingBounds,
} from '#chart/drawings/model/geometry.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'

/** The pointer during a hit test. Each method tells whether it is within its reach of a shape. All in CSS px. */
export class Probe implements Point {
  constructor(
    readonly x: number,
    readonly y: number,
    readonly reach: number,
  ) {}

  atX(x: number): boolean {
    return Math.abs(this.x - x) <= this.reach
  }

  atY(y: number): boolean {
    return Math.abs(this.y - y) <= this.reach
  }

  /**
   * The ends may come in either order. With a reach of 5, the range from 30 to 10 takes in 5 to
   * 35.
   */
  betweenX(a: number, b: number): boolean {
    return this.x >= Math.min(a, b) - this.reach && this.x <= Math.max(a, b) + this.reach
  }

  betweenY(a: number, b: number): boolean {
    return this.y >= Math.min(a, b) - this.reach && this.y <= Math.max(a, b) + this.reach
  }

  inBox({ minX, maxX, minY, maxY }: DrawingBounds): boolean {
    return this.betweenX(minX, maxX) && this.betweenY(minY, maxY)
  }

  onSegment(a: Point, b: Point): boolean {
    return pointToLineDistance(this.x, this.y, a.x, a.y, b.x, b.y) <= this.reach
  }

  onRay(from: Point, through: Point): boolean {
    return pointToRayDistance(this.x, this.y, from.x, from.y, through.x, through.y) <= this.reach
  }

  onLine(a: Point, b: Point): boolean {
    return pointToInfiniteLineDistance(this.x, this.y, a.x, a.y, b.x, b.y) <= this.reach
  }

  onPolyline(points: readonly Point[]): boolean {
    for (let i = 1; i < points.length; i++) if (this.onSegment(points[i - 1]!, points[i]!)) return true
    return false
  }

  onOutline(corners: readonly Point[]): boolean {
    return this.onPolyline(corners) || this.onSegment(corners.at(-1)!, corners[0]!)
  }

  /**
   * Only the rim counts: with radius 50 and reach 5, the pointer must be 45 to 55 px from the
   * centre.
   */
  onCircle(centre: Point, radius: number): boolean {
    return Math.abs(distance(this, centre) - radius) <= this.reach
  }

  /** The reach plays no part here, and a polygon without an area has no inside. */
  inPolygon(corners: readonly Point[]): boolean {
    // Counts the sides that cross the level of the pointer to its right. Index -1 pairs the first
    // corner with the last, which closes the shape. A level side fails the first comparison, so
    // the division never meets a zero height.
    const crossings = corners.filter((a, i) => {
      const b = corners.at(i - 1)!
      return a.y > this.y !== b.y > this.y && this.x < a.x + ((this.y - a.y) / (b.y - a.y)) * (b.x - a.x)
    })
    return crossings.length % 2 === 1
  }
}
