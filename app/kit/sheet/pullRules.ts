/** All in CSS px, down being positive. */
export const CLOSING_PULL_PX = 80
const SHORTEST_FLICK_PX = 24
const FLICK_PX_PER_MS = 0.5
const DECIDING_PX = 8
const UPWARD_SLACK_PX = 6

/** Decides from a finger's travel so far whether it pulls the sheet or is left to the content. */
export function judgeTouch({ dx, dy }: { dx: number; dy: number }): 'pull' | 'undecided' | 'other' {
  if (dy < -UPWARD_SLACK_PX || Math.abs(dx) > Math.max(DECIDING_PX, dy)) return 'other'
  return dy < DECIDING_PX ? 'undecided' : 'pull'
}

export function pullCloses(dy: number, elapsedMs: number): boolean {
  return dy > CLOSING_PULL_PX || (dy > SHORTEST_FLICK_PX && dy / Math.max(1, elapsedMs) > FLICK_PX_PER_MS)
}
