import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import type { Point } from '#chart/engine/input/pointer/Pointer.ts'
import type { DrawingInput } from './DrawingInput.ts'
import { releaseDrawings } from './drawingPointer.ts'

/** Selects the drawings that a rectangle touches. Committing is the only way to close it, so a cancel does that too. */
export class MarqueeDrag extends Gesture {
  readonly cursor = 'crosshair'

  constructor(
    context: ChartContext,
    private readonly drawings: DrawingInput,
    start: Point,
  ) {
    super(context)
    drawings.beginMarquee(start.x, start.y)
    this.own(() => releaseDrawings(context))
  }

  move({ x, y }: Point): void {
    this.drawings.updateMarquee(x, y)
    this.context.drawingLayer.syncDrawingLayer(true)
  }

  protected override onRelease(): void {
    this.drawings.commitMarquee('intersect')
  }

  protected override onCancel(): void {
    this.onRelease()
  }
}
