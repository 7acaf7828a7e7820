import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import { moveMouseCrosshair } from '#chart/engine/input/pointer/crosshair.ts'
import type { Cursor, Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { FINGER_REACH, hasDrawingTool, type DrawingInput, type SelectionOptions } from './DrawingInput.ts'
import {
  moveOverDrawings,
  pressOnDrawings,
  projectDrawings,
  redrawDrawings,
  releaseDrawings,
} from './drawingPointer.ts'

/** Returns the drag that begins when the drawings take this press of the mouse. */
export function pressDrawings(context: ChartContext, pointer: Pointer): Gesture | undefined {
  const drawings = context.drawingManager
  if (!drawings) return undefined
  projectDrawings(context)
  if (hasDrawingTool(drawings))
    return pressOnDrawings(context, pointer) ? new DrawingPress(context, 'crosshair', 'mouse') : undefined

  if (pressOnDrawings(context, pointer, selectionOptions(pointer)))
    return new DrawingPress(context, drawings.isDragging() ? 'move' : 'pointer', 'mouse')
  return pointer.shift ? new MarqueeDrag(context, drawings, pointer) : undefined
}

/**
 * Returns the drag that begins when the drawings take this touch. A touch far from any drawing never reaches the
 * manager, so a pan keeps the selection.
 */
export function touchDrawings(context: ChartContext, point: Point): Gesture | undefined {
  const drawings = context.drawingManager
  if (!drawings) return undefined
  projectDrawings(context)
  const isMeant =
    hasDrawingTool(drawings) ||
    touchesSelected(drawings, point) ||
    drawings.hitTest(point.x, point.y, FINGER_REACH.bodyPx)
  const isTaken = isMeant && pressOnDrawings(context, point, { reach: FINGER_REACH })
  return isTaken ? new DrawingPress(context, 'move', 'finger') : undefined
}

/** A press that the drawing manager has taken: it places a point, or holds a drawing or a handle. */
export class DrawingPress extends Gesture {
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

/** Selects the drawings that a rectangle touches. Committing is the only way to close it, so a cancel does that too. */
class MarqueeDrag extends Gesture {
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
    redrawDrawings(this.context)
  }

  protected override onRelease(): void {
    this.drawings.commitMarquee('intersect')
  }

  protected override onCancel(): void {
    this.onRelease()
  }
}

function selectionOptions({ command = false, shift = false, alt = false }: Pointer): SelectionOptions {
  return {
    cloneOnDrag: alt,
    toggleSelection: command && !alt,
    addToSelection: shift && !command && !alt,
    cycleOverlaps: !shift && !command && !alt,
  }
}

function touchesSelected(drawings: DrawingInput, { x, y }: Point): boolean {
  const selected = drawings.getSelectedDrawing()
  if (!selected || selected.locked) return false
  return selected.hitTestControlPoint(x, y, FINGER_REACH.handlePx) >= 0 || selected.hitTest(x, y, FINGER_REACH.bodyPx)
}
