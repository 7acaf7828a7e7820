/** In CSS px. */
export interface PullOptions {
  /** From this distance on, letting go refreshes. */
  threshold: number
  /** The content never moves further. */
  maxPull: number
  /** How much of the finger's way the content follows beyond the threshold, at first. */
  resistance: number
}

/** Up to the threshold the content follows half of the finger's way. */
const LINEAR_FACTOR = 0.5

/** How far the content moves for a travel of the finger: evenly up to the threshold, then ever less. */
export function pullDistance(travel: number, { threshold, maxPull, resistance }: PullOptions): number {
  const linearLimit = threshold / LINEAR_FACTOR
  if (travel <= linearLimit) return Math.max(0, travel) * LINEAR_FACTOR
  const room = Math.max(1, maxPull - threshold)
  return threshold + room * (1 - Math.exp((-(travel - linearLimit) * resistance) / room))
}
