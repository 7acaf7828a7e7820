/** Someone who has just read one tooltip and moves on along the toolbar should not wait for each. */
const STAYS_WARM_MS = 400

let openCount = 0
let lastClosedAtMs = -Infinity

export function isTooltipWarm(): boolean {
  return openCount > 0 || performance.now() - lastClosedAtMs < STAYS_WARM_MS
}

/** Counts a tooltip as open until the returned function is called. */
export function countOpenTooltip(): () => void {
  openCount++
  return () => {
    openCount--
    lastClosedAtMs = performance.now()
  }
}
