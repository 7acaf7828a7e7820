/** In milliseconds. The second number of a list is a pause. */
const VIBRATIONS = {
  /** A press on a tab or a button. */
  tap: 8,
  /** A choice from a list. */
  select: 15,
  /** Something was refused. */
  warning: [20, 60, 20],
}

/** A short vibration, where the device has one. */
export function triggerHaptic(kind: keyof typeof VIBRATIONS): void {
  // Safari has no such function. Some embedded browsers throw when a page may not vibrate.
  try {
    navigator.vibrate?.(VIBRATIONS[kind])
  } catch {
    // Nobody misses a vibration.
  }
}
