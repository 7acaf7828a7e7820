const VIBRATION_MS = { tap: 8, select: 15 }

/** A short vibration, where the device has one. */
export function hapticFeedback(kind: keyof typeof VIBRATION_MS): void {
  if ('vibrate' in navigator) navigator.vibrate(VIBRATION_MS[kind])
}
