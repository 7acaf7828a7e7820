// When a touch moves a row sideways, and where the row comes to rest.
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'

export type SwipeAxis = 'pending' | 'horizontal' | 'vertical'
export type SwipeSide = 'left' | 'right' | null

/** A touch that has moved less than this says nothing about its direction. In CSS px. */
const DEAD_ZONE_PX = 6
/** A diagonal movement scrolls the list. */
const HORIZONTAL_RATIO = 1.2

/** The widths of the actions at both sides of a row. */
export interface SwipeWidths {
  left: number
  right: number
}

export function swipeAxisOf({ x, y }: Point): SwipeAxis {
  const [dx, dy] = [Math.abs(x), Math.abs(y)]
  if (dx < DEAD_ZONE_PX && dy < DEAD_ZONE_PX) return 'pending'
  return dx > HORIZONTAL_RATIO * dy ? 'horizontal' : 'vertical'
}

/** Negative offsets reveal the actions at the right. */
export function clampSwipe(offset: number, { left, right }: SwipeWidths): number {
  return clamp(offset, -right, left)
}

/** The row opens when more than half of a side's actions show. */
export function restingSide(offset: number, { left, right }: SwipeWidths): SwipeSide {
  if (offset < -right / 2) return 'right'
  return offset > left / 2 ? 'left' : null
}

export function offsetOf(side: SwipeSide, { left, right }: SwipeWidths): number {
  if (!side) return 0
  return side === 'left' ? left : -right
}
