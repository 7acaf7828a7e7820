import type { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import { TouchPhase, type Finger, type TouchMachine } from '#chart/engine/input/touch/TouchPhase.ts'

type Ending = 'release' | 'cancel' | 'dispose'

/** How a drag ends when its finger has not lifted. The view's end is reported by the pinch that takes it over. */
const INTERRUPTIONS = {
  view: { secondFinger: 'dispose', system: 'cancel' },
  edit: { secondFinger: 'release', system: 'release' },
  selection: { secondFinger: 'cancel', system: 'cancel' },
} satisfies Record<string, { secondFinger: Ending; system: Ending }>

/** One finger drives a gesture that the mouse has too. */
export class Dragging extends TouchPhase {
  constructor(
    machine: TouchMachine,
    private readonly gesture: Gesture,
    private readonly kind: keyof typeof INTERRUPTIONS,
  ) {
    super(machine)
    machine.context.drag.begin(gesture)
  }

  move([finger]: readonly Finger[]): void {
    // The window's loss of focus, or the asker of a range, may have ended it.
    if (!this.gesture.isDisposed) this.gesture.move(finger!)
  }

  lift(): void {
    this.gesture.release()
  }

  yieldToPinch(): void {
    this.gesture[INTERRUPTIONS[this.kind].secondFinger]()
  }

  cancel(): void {
    this.gesture[INTERRUPTIONS[this.kind].system]()
  }
}
