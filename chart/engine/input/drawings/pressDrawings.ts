import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import { moveMouseCrosshair } from '#chart/engine/input/pointer/crosshair.ts'
import type { Cursor, Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { hasDrawingTool, type DrawingInput, type SelectionOptions } from './DrawingInput.ts'
import { moveOverDrawings, projectDrawings, redrawDrawings, releaseDrawings, snapPointer } from './drawingPointer.ts'

const FINGER_REACH = { bodyPx: 14, handlePx: 18 }

/** Returns the drag that begins when the drawings take this press of the mouse. */
export function pressDrawings(context: ChartContext, pointer: Pointer): Gesture | undefined {
  const drawings = context.drawingManager
  if (!drawings) return undefined
  if (hasDrawingTool(drawings))
    return placePoint(context, drawings, pointer) ? new DrawingDrag(context, 'crosshair', 'mouse') : undefined

  projectDrawings(context)
  if (drawings.handleMouseDown(snapPointer(context, pointer), selectionOptions(pointer)))
    return new DrawingDrag(context, drawings.isDragging() ? 'move' : 'pointer', 'mouse')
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
  const isMeant = hasDrawingTool(drawings) || touchesSelected(drawings, point) || drawings.hitTest(point.x, point.y)
  return isMeant && placePoint(context, drawings, point) ? new DrawingDrag(context, 'move', 'finger') : undefined
}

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
    this.context.drawingLayer.syncDrawingLayer(true)
  }

  protected override onRelease(): void {
    this.drawings.commitMarquee('intersect')
  }

  protected override onCancel(): void {
    this.onRelease()
  }
}

function placePoint(context: ChartContext, drawings: DrawingInput, pointer: Pointer): boolean {
  const { viewport } = context
  if (!drawings.handleMouseDown(snapPointer(context, pointer))) return false
  drawings.getActiveDrawing()?.setCandleStep?.(viewport.getCandleWidth() + viewport.getCandleSpacing())
  return true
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
  const { bodyPx, handlePx } = drawings.getHitTolerances?.() ?? FINGER_REACH
  return (
    selected.hitTestControlPoint(x, y, Math.max(handlePx, FINGER_REACH.handlePx)) >= 0 ||
    selected.hitTest(x, y, Math.max(bodyPx, FINGER_REACH.bodyPx))
  )
}
