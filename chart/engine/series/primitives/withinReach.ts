/** Far enough that a line cut here keeps its slope on screen. */
const REACH_PX = 100_000

/** On a scale set by hand a price can lie millions of pixels away, and a canvas drops a path that reaches so far. */
export function withinReach(coordinate: number): number {
  return coordinate > REACH_PX ? REACH_PX : coordinate < -REACH_PX ? -REACH_PX : coordinate
}
