import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { CanvasCoords } from '#chart/engine/input/pointer/CanvasCoords.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { firstPhase, Pressing } from './oneFinger.ts'
import { Pinching } from './Pinching.ts'
import { Taps } from './Taps.ts'
import { TouchCrosshair } from './TouchCrosshair.ts'
import type { Finger, TouchMachine, TouchPhase } from './TouchPhase.ts'

/**
 * Handles the fingers on one chart, as a state machine. The number of fingers and what the first one lands on choose a
 * `TouchPhase`, which then gets the moves and decides what follows.
 */
export class TouchHandler extends Owner implements TouchMachine {
  readonly crosshair: TouchCrosshair
  readonly taps: Taps
  private readonly coords: CanvasCoords
  private readonly phase = this.own(new Slot<TouchPhase>())

  constructor(readonly context: ChartContext) {
    super()
    this.coords = this.own(new CanvasCoords(context))
    this.crosshair = this.own(new TouchCrosshair(context))
    this.taps = new Taps(context, this.crosshair)
    this.on('touchstart', (fingers) => this.handleStart(fingers))
    this.on('touchmove', (fingers) => fingers.length > 0 && this.phase.current?.move(fingers))
    this.on('touchend', (fingers) => this.handleEnd(fingers))
    this.on('touchcancel', () => this.handleCancel())
  }

  enter(phase?: TouchPhase): void {
    if (phase) this.phase.set(phase)
    else this.phase.clear()
  }

  private on(type: string, handle: (fingers: Finger[]) => void): void {
    const listener = (event: TouchEvent) => {
      if (type === 'touchstart') this.coords.forget()
      // A phase that ended early, with the finger still down, must suppress the click too.
      const wasClaimed = this.phase.current?.claimsTouch ?? type !== 'touchstart'
      // Fingers elsewhere on the page, or on another chart, are not this chart's.
      handle(Array.from(event.targetTouches, (touch) => this.fingerOf(touch)))
      if ((wasClaimed || this.phase.current?.claimsTouch) && event.cancelable) event.preventDefault()
    }
    this.own(listen(this.context.canvas, type, listener, { passive: false }))
  }

  private fingerOf(touch: Touch): Finger {
    return { ...this.coords.getCanvasCoords(touch), clientX: touch.clientX, clientY: touch.clientY }
  }

  private handleStart([first, second]: Finger[]): void {
    if (second) this.phase.current?.yieldToPinch()
    else this.phase.current?.cancel()
    this.context.drag.takeHold()
    this.enter(first && (second ? new Pinching(this, first, second) : firstPhase(this, first)))
  }

  private handleEnd([first, second]: Finger[]): void {
    const phase = this.phase.current
    if (!phase) return
    if (first) phase.yieldToPinch()
    else phase.lift()
    this.enter(first && (second ? new Pinching(this, first, second) : new Pressing(this, first, 'pinch')))
  }

  private handleCancel(): void {
    this.phase.current?.cancel()
    this.crosshair.dismiss()
    this.enter()
  }
}
