import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { WindowPosition } from '#chart/engine/input/pointer/CanvasCoords.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type { Taps } from './Taps.ts'
import type { TouchCrosshair } from './TouchCrosshair.ts'

export type Finger = Point & WindowPosition

/** What outlives a touch, and the way from one phase to the next. */
export interface TouchMachine {
  readonly context: ChartContext
  readonly crosshair: TouchCrosshair
  readonly taps: Taps
  /** Disposes of the present phase. Without a next one, the fingers that are still down do nothing more. */
  enter(phase?: TouchPhase): void
}

/** One stretch of a touch. It is disposed of when it ends, after `lift`, `yieldToPinch` or `cancel`. */
export abstract class TouchPhase extends Owner {
  /** The browser is kept from making a click of the touch. */
  readonly claimsTouch: boolean = true

  constructor(protected readonly machine: TouchMachine) {
    super()
  }

  /** There is at least one finger. */
  abstract move(fingers: readonly Finger[]): void
  /** The last finger has lifted. */
  abstract lift(): void
  /** The number of fingers has changed, and the touch goes on as a pinch or its remainder. */
  abstract yieldToPinch(): void
  /** The system has taken the touch away. */
  abstract cancel(): void
}
