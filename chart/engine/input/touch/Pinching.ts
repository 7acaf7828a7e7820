/*
 * Turns the places of two fingers into zoom steps and a shift of the view. `move` only measures
 * and adds up, while `flush` applies the sum, in the next frame or at once when the phase ends by
 * a lift or yields. Until then `centreX` runs ahead of `shownCentreX`, and their difference is the
 * pan still owed.
 */
import { zoomStepsFor } from '#chart/engine/input/gestures/viewGestures.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { distance } from '#packages/core/math/Point.ts'
import { TOUCH_OPTIONS } from './options.ts'
import { TouchPhase, type Finger, type TouchMachine } from './TouchPhase.ts'

const { maxPinchStepsPerMove, minPinchSteps, minPinchPanPx } = TOUCH_OPTIONS

/**
 * The pinch phase: the first two fingers zoom and pan the bars between them. All moves of one frame are merged into one
 * step.
 */
export class Pinching extends TouchPhase {
  private readonly frame = this.own(new Slot())
  private spreadPx: number
  private centreX: number
  /** Where the bars that were between the fingers stand on the chart. */
  private shownCentreX: number
  private pendingSteps = 0

  constructor(machine: TouchMachine, first: Finger, second: Finger) {
    super(machine)
    this.spreadPx = distance(first, second)
    this.centreX = this.shownCentreX = (first.x + second.x) / 2
    machine.crosshair.dismiss()
  }

  move([first, second]: readonly Finger[]): void {
    if (!first || !second) return
    const { context } = this.machine
    const spreadPx = distance(first, second)
    const steps = zoomStepsFor(spreadPx / this.spreadPx)
    // A spread of 0 can lead to a step count that is not finite, which must not reach the zoom.
    if (Number.isFinite(steps)) this.pendingSteps += clamp(steps, -maxPinchStepsPerMove, maxPinchStepsPerMove)
    this.spreadPx = spreadPx
    this.centreX = (first.x + second.x) / 2
    if (this.frame.current) return
    this.frame.set(
      context.clock.requestFrame(() => {
        this.flush()
        context.renderPipeline.drawDueFrame()
      }),
    )
  }

  lift(): void {
    this.flush()
    this.machine.context.host.onPanEnd?.()
  }

  /**
   * Reports no end, unlike `lift` and `cancel`, which report one.
   */
  yieldToPinch(): void {
    this.flush()
  }

  cancel(): void {
    this.machine.context.host.onPanEnd?.()
  }

  private flush(): void {
    const { viewport, interaction } = this.machine.context
    const panPx = this.centreX - this.shownCentreX
    // Frees the slot even if too little has moved, or `move` would request no further frame.
    this.frame.clear()
    // What is too small to show stays pending, so a slow pinch adds up.
    if (Math.abs(this.pendingSteps) < minPinchSteps && Math.abs(panPx) <= minPinchPanPx) return
    // Zooms about the old centre first, then carries the bars there to the new one.
    viewport.zoom(this.pendingSteps, this.shownCentreX)
    viewport.pan(panPx)
    this.pendingSteps = 0
    this.shownCentreX = this.centreX
    interaction.showViewChange()
    interaction.ensureEarlierHistory()
  }
}
