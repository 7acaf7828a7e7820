import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { setCursor, type Cursor, type Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'

/**
 * One drag, by mouse or finger, from the press to its end. A subclass passes to `own` whatever must be undone however
 * the drag ends. `onRelease` and `onCancel` run after that clean-up, so the callbacks that they call find the chart at
 * rest.
 */
export abstract class Gesture extends Owner {
  abstract readonly cursor: Cursor
  /** Whether the mouse's crosshair follows the pointer during this drag. */
  readonly carriesCrosshair: boolean = false

  constructor(protected readonly context: ChartContext) {
    super()
  }

  /** Applies a pointer move to the chart and requests a frame. */
  abstract move(pointer: Pointer): void

  release(): void {
    if (this.isDisposed) return
    this.dispose()
    this.onRelease()
  }

  cancel(): void {
    if (this.isDisposed) return
    this.dispose()
    this.onCancel()
  }

  protected onRelease(): void {}

  protected onCancel(): void {}
}

/**
 * Owns the chart's active drag, whether by mouse or by finger, and shows its cursor. There is at most one at a time.
 */
export class ChartDragController extends Owner {
  private readonly gesture = this.own(new Slot<Gesture>())

  constructor(private readonly context: ChartContext) {
    super()
  }

  hasActiveInteraction(): boolean {
    return this.gesture.current?.isDisposed === false
  }

  /** Stops the running drag and any coasting. Call it before building a new gesture. */
  takeHold(): void {
    this.cancel()
    stopCoasting(this.context)
  }

  begin(gesture: Gesture): void {
    this.gesture.set(gesture)
    setCursor(this.context, gesture.cursor)
    gesture.own(() => setCursor(this.context))
  }

  cancel(): void {
    this.gesture.current?.cancel()
  }
}

/** Stops the coasting, and forgets the speed and the leftover pixels of the last pan. */
export function stopCoasting({ viewport }: ChartContext): void {
  viewport.stopInertia()
  viewport.finishPanning()
}
