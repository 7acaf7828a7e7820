import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { WindowPosition } from '#chart/engine/input/pointer/CanvasCoords.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type { Taps } from './Taps.ts'
import type { TouchCrosshair } from './TouchCrosshair.ts'

export type Finger = Point & WindowPosition

/** The state that outlasts a single touch, and the means to switch phases. */
export interface TouchMachine {
  readonly context: ChartContext
  readonly crosshair: TouchCrosshair
  readonly taps: Taps
  /** Disposes of the present phase. Without a next one, the fingers that are still down do nothing more. */
  enter(phase?: TouchPhase): void
}

/** One state of the touch state machine. It is disposed of when it ends, after `lift`, `yieldToPinch` or `cancel`. */
export abstract class TouchPhase extends Owner {
  /** When true, the browser is prevented from turning the touch into a click. */
  readonly claimsTouch: boolean = true

  constructor(protected readonly machine: TouchMachine) {
    super()
  }

  /** Called when fingers move. The list holds at least one finger. */
  abstract move(fingers: readonly Finger[]): void
  /** Called when the last finger has lifted. */
  abstract lift(): void
  /** Called when the number of fingers changes, so that the touch continues as a pinch or as what remains of one. */
  abstract yieldToPinch(): void
  /** Called when the system cancels the touch. */
  abstract cancel(): void
}
