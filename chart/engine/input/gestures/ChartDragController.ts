import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import { setCursor } from '#chart/engine/input/pointer/cursor.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import type { Gesture } from './Gesture.ts'
import { stopCoasting } from './ViewDrag.ts'

/** Holds the one drag that a chart has at a time, be it the mouse's or a finger's, and shows its cursor. */
export class ChartDragController extends Owner {
  private readonly gesture = this.own(new Slot<Gesture>())

  constructor(private readonly context: ChartContext) {
    super()
  }

  hasActiveInteraction(): boolean {
    return this.gesture.current?.isDisposed === false
  }

  /** A hand takes hold of the chart: whatever moved it stops. Call it before building a gesture. */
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
