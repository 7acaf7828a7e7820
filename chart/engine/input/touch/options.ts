/** Distances in CSS px. */
export const TOUCH_OPTIONS = {
  longPressMs: 500,
  /** A finger that has moved further drags. */
  dragStartPx: 5,
  buttonSlackPx: 10,
  doubleTapMs: 300,
  doubleTapPx: 30,
  /** Outside the phone layout, where the crosshair stays until the next tap. */
  crosshairFadeMs: 3000,
  maxPinchStepsPerMove: 6,
  /** Less than this waits for the next move. */
  minPinchSteps: 0.01,
  minPinchPanPx: 0.1,
} as const
