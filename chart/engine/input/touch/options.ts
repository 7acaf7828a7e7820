/** The thresholds of touch input. Distances are in CSS px. */
export const TOUCH_OPTIONS = {
  longPressMs: 500,
  /** A finger that moves further than this starts a drag. */
  dragStartPx: 5,
  buttonSlackPx: 10,
  doubleTapMs: 300,
  doubleTapPx: 30,
  /** How long the crosshair stays after a touch. In the phone layout it stays until the next tap instead. */
  crosshairFadeMs: 3000,
  maxPinchStepsPerMove: 6,
  /** A pinch of fewer zoom steps than this is carried over to the next move. */
  minPinchSteps: 0.01,
  minPinchPanPx: 0.1,
} as const
