import { TouchPhase, type Finger, type TouchMachine } from '#chart/engine/input/touch/TouchPhase.ts'

/** After a long press the crosshair follows the finger, and the bars stand still. */
export class Inspecting extends TouchPhase {
  constructor(machine: TouchMachine, finger: Finger) {
    super(machine)
    machine.crosshair.moveTo(finger)
  }

  move([finger]: readonly Finger[]): void {
    this.machine.crosshair.moveTo(finger!)
  }

  lift(): void {
    this.machine.crosshair.letGo()
  }

  yieldToPinch(): void {}

  cancel(): void {}
}
