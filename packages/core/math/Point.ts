/** A position on a plane. Whoever hands one on says in which unit and from which origin. */
export interface Point {
  x: number
  y: number
}

export function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}
