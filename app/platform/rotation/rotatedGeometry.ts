import type { Point } from '#packages/core/math/Point.ts'

const QUARTER_TURN = [0, 1, -1, 0]
const MATRIX_TOLERANCE = 0.02

/** A pointer's travel on the screen as the turned page sees it. */
export function rotateDragDelta(dx: number, dy: number, rotated: boolean): { dx: number; dy: number } {
  return rotated ? { dx: dy, dy: -dx } : { dx, dy }
}

export function toRotatedLayerPoint(
  clientX: number,
  clientY: number,
  layerBox: Pick<DOMRect, 'top' | 'right'>,
  offset: Point,
): Point {
  return { x: clientY - layerBox.top - offset.x, y: layerBox.right - clientX - offset.y }
}

export function isQuarterTurnTransform(computedTransform: string): boolean {
  const values = /^matrix\((.+)\)$/.exec(computedTransform)?.[1]?.split(',').map(Number) ?? []
  return QUARTER_TURN.every((expected, index) => Math.abs((values[index] ?? NaN) - expected) <= MATRIX_TOLERANCE)
}

/** Returns the element's position from layout offsets, which unlike bounding boxes ignore the rotation. */
export function offsetWithin(container: HTMLElement, element: HTMLElement): Point {
  const sum = { x: 0, y: 0 }
  let step: Element | null = element
  while (step instanceof HTMLElement && step !== container && container.contains(step)) {
    sum.x += step.offsetLeft
    sum.y += step.offsetTop
    step = step.offsetParent
  }
  return sum
}
