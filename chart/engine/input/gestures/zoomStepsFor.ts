import { WINDOW_OPTIONS } from '#chart/engine/viewport/options.ts'

/** The steps of the viewport's `zoom` that widen the candles by this factor. */
export function zoomStepsFor(factor: number): number {
  return Math.log(factor) / Math.log(WINDOW_OPTIONS.zoomStepFactor)
}
