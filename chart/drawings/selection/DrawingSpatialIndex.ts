import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { boundsOfPoints, boundsOfRect, growBounds, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { QuadTree } from './QuadTree.ts'

/** Up to this many, walking the list is as fast as asking a tree. */
const MAX_UNINDEXED = 10
/** Room for the width of a stroke and for the reach of a finger. */
const MARGIN_PX = 32

/**
 * Tells the pointer which drawings are near it. The tree is built by the first question after a change, so the frames
 * of a pan, in which nothing is hit, pay nothing for it.
 */
export class DrawingSpatialIndex {
  /** Holds places in the list. */
  private index: QuadTree<number> | null = null

  markDirty(): void {
    this.index = null
  }

  /** Returns the drawings that may lie within reach of a point of the area, the lowest first. */
  near({ x, y }: Point, reachPx: number, drawings: readonly DrawingObject[], area: Rect): readonly DrawingObject[] {
    if (drawings.length <= MAX_UNINDEXED) return drawings
    this.index ??= buildIndex(drawings, area)
    const places = this.index.query(growBounds({ minX: x, maxX: x, minY: y, maxY: y }, reachPx + MARGIN_PX))
    return places.sort((a, b) => a - b).map((place) => drawings[place]!)
  }
}

export function spatialBoundsOf(drawing: DrawingObject): DrawingBounds | null {
  return drawing.getSpatialBounds() ?? boundsOfPoints(drawing.points)
}

function buildIndex(drawings: readonly DrawingObject[], area: Rect): QuadTree<number> {
  const index = new QuadTree<number>(growBounds(boundsOfRect(area), 2 * MARGIN_PX))
  drawings.forEach((drawing, place) => {
    const bounds = drawing.hasFailed ? null : spatialBoundsOf(drawing)
    if (bounds) index.insert(bounds, place)
  })
  return index
}
