import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import { moveMouseCrosshair } from '#chart/engine/input/pointer/crosshair.ts'
import type { Cursor } from '#chart/engine/input/pointer/cursor.ts'
import type { Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import { moveOverDrawings, redrawDrawings, releaseDrawings } from './drawingPointer.ts'

/** A press that the drawing manager has taken: it places a point, or holds a drawing or a handle. */
export class DrawingDrag extends Gesture {
  constructor(
    context: ChartContext,
    readonly cursor: Cursor,
    private readonly device: 'mouse' | 'finger',
  ) {
    super(context)
    redrawDrawings(context)
    this.own(() => releaseDrawings(context))
  }

  move(pointer: Pointer): void {
    const point = moveOverDrawings(this.context, pointer)
    if (this.device === 'mouse') moveMouseCrosshair(this.context, point)
  }
}
