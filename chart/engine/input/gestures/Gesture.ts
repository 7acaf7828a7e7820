import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import type { Cursor } from '#chart/engine/input/pointer/cursor.ts'
import type { Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'

/**
 * One drag, by mouse or finger, from the press to its end. What must be undone however it ends is owned;
 * `onRelease` and `onCancel` run after that, so whoever they call finds the chart at rest.
 */
export abstract class Gesture extends Owner {
  abstract readonly cursor: Cursor
  /** Whether the mouse's crosshair goes along. */
  readonly carriesCrosshair: boolean = false

  constructor(protected readonly context: ChartContext) {
    super()
  }

  /** Changes the chart and asks for the frame. */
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
