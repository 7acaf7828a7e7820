/*
 * Ties a canvas position to the bar slot, time and price under it, and bends such a position to
 * the Shift constraint. The constraint works in pixels from the last confirmed point, then
 * rebuilds the whole point so that its index, time and price agree with the moved x and y.
 */
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Point } from '#packages/core/math/Point.ts'

/** A position on the canvas together with its bar and price. `index` may name an empty slot. */
export interface ChartPoint extends Point {
  index: number
  time: number
  price: number
}

const ANGLE_STEP = Math.PI / 4

export interface UnfinishedDrawing {
  readonly type: string
  readonly points: readonly Point[]
  getConfirmedPointCount(): number
  getRequiredPoints(): number
}

export function rebuildPointAt(viewport: ReadonlyViewport, x: number, y: number): ChartPoint {
  const index = viewport.xToIndex(x)
  return { x, y, index, time: viewport.indexToTime(index), price: viewport.yToPrice(y) }
}

/** With Shift, a rectangle being drawn becomes a square, and any other drawing's next segment a multiple of 45°. */
export function applyShiftConstraint(
  drawing: UnfinishedDrawing | null | undefined,
  point: ChartPoint,
  viewport: ReadonlyViewport,
  isShiftHeld = false,
): ChartPoint {
  if (!isShiftHeld || !drawing) return point
  const confirmed = drawing.getConfirmedPointCount()
  const anchor = drawing.points[confirmed - 1] ?? drawing.points.at(-1)
  // Before the first confirmed point there is nothing to measure from, and after the last required
  // one no segment is left to constrain.
  if (!anchor || confirmed < 1 || confirmed >= drawing.getRequiredPoints()) return point
  const [dx, dy] = [point.x - anchor.x, point.y - anchor.y]
  if (dx === 0 && dy === 0) return point
  const offset = drawing.type === 'rectangle' ? squared(dx, dy) : angled(dx, dy)
  return rebuildPointAt(viewport, anchor.x + offset.x, anchor.y + offset.y)
}

function squared(dx: number, dy: number): Point {
  const side = Math.max(Math.abs(dx), Math.abs(dy))
  // The longer side wins, and a zero delta counts as positive: (0, -40) becomes (40, -40).
  return { x: dx < 0 ? -side : side, y: dy < 0 ? -side : side }
}

function angled(dx: number, dy: number): Point {
  // An offset of (10, 3) lies at about 17°, which rounds to 0°. The length of 10.44 is kept, so
  // the end becomes (10.44, 0).
  const angle = Math.round(Math.atan2(dy, dx) / ANGLE_STEP) * ANGLE_STEP
  const length = Math.hypot(dx, dy)
  return { x: length * Math.cos(angle), y: length * Math.sin(angle) }
}
